/*
 * Builds the items of the main navigation from what the modules declare: entries with an image
 * stand by themselves, in the order of their `place`, and those without one go under "more".
 */
import type { NavigationEntry } from '@/kit/module.ts'
import { navigationEntries } from '../modules.ts'
import type { NavItem } from './navigation.ts'

/**
 * The suffix runs against the field's name: image '07' gives `icon_left_07_a.png` as `icon` and
 * `icon_left_07.png` as `icon_a`.
 */
const withImage = ({ image, ...entry }: Omit<NavigationEntry, 'place'>): NavItem => ({
  ...entry,
  icon: `icon_left_${image}_a.png`,
  icon_a: `icon_left_${image}.png`,
})

/** The modules of the main window. Everybody sees all of them. */
export const navItems: readonly NavItem[] = [
  ...navigationEntries.filter((entry) => entry.image).map(withImage),
  {
    ...withImage({ path: '/more', name: 'More', label: '更多', image: '07' }),
    isCollapse: true,
    children: navigationEntries.filter((entry) => !entry.image),
  },
]
