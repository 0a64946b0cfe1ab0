import { resolveAsset } from '@/core/assets.ts'

/** What an avatar needs of a person. */
export interface AvatarPerson {
  avatar?: string | null
  real_name?: string | null
  name?: string | null
  approval_status?: number | string | null
  approval_status_cn?: string | null
}

/** Where a person's picture is; empty without one. A bare name lies in the service's `folder`. */
export function pictureOf({ avatar }: AvatarPerson, folder = 'storage/'): string {
  if (!avatar) return ''
  if (/^(https?:\/\/|local:\/\/|blob:|data:)/.test(avatar)) return avatar
  return resolveAsset(avatar, avatar.includes('storage/') ? '' : folder, true)
}

/** The ground behind a person's initials: his name always gives the same of the theme's five. */
export function groundOf(person: AvatarPerson): string {
  if (person.avatar) return 'transparent'
  const name = person.real_name || person.name
  if (!name) return 'var(--app-avatar-1)'
  const letter = initialOf(name)
  return `var(--app-avatar-${letter ? (letter.charCodeAt(0) - 97) % 5 : 3})`
}

/** The first character that sorts under each letter, in the order in which Chinese names are sorted. */
const FIRSTS = '阿八嚓哒妸发旮哈丌咔垃妈拏噢妑七呥仨他屲夕丫帀'
const LETTERS = 'abcdefghjklmnopqrstwxyz'
const order = new Intl.Collator('zh-Hans-CN-u-co-pinyin')

/** The letter under which a name is sorted, in lower case; empty when it begins with neither letter nor Han. */
export function initialOf(name: string): string {
  const [first = ''] = name.trim()
  if (/[a-z]/i.test(first)) return first.toLowerCase()
  if (!/\p{Script=Han}/u.test(first)) return ''
  const behind = [...FIRSTS].findIndex((start) => order.compare(first, start) < 0)
  return LETTERS[(behind < 0 ? FIRSTS.length : behind) - 1] ?? ''
}

/** Width and height of each tile of a group's avatar, in percent, by the number of people in it. */
const third = 100 / 3
const row = (count: number, height: number): [number, number][] =>
  Array.from({ length: count }, () => [100 / count, height])
export const TILES: readonly (readonly [number, number])[][] = [
  [],
  row(1, 100),
  row(2, 100),
  [...row(1, 50), ...row(2, 50)],
  [...row(2, 50), ...row(2, 50)],
  [...row(2, 50), ...row(3, 50)],
  [...row(3, 50), ...row(3, 50)],
  [...row(1, 25), ...row(3, 37.5), ...row(3, 37.5)],
  [...row(2, 25), ...row(3, 37.5), ...row(3, 37.5)],
  [...row(3, third), ...row(3, third), ...row(3, third)],
]

/** The image that tells how far a person's part in an approval is; empty for none. */
export function badgeOf({ approval_status, approval_status_cn }: AvatarPerson, flowLine: boolean): string {
  const status = Number(approval_status ?? NaN)
  if (status === 1) return 'state_1.png'
  if (status === 3) return 'state_3.png'
  if (flowLine) return status === 2 ? 'state_2.png' : ''
  if (status === 4) return 'chexiao_icon.png'
  return (status === 0 || status === 2) && approval_status_cn ? 'state_2.png' : ''
}
