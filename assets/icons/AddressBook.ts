import type { IconTable } from '../tints.ts'

/** `_a` marks the chosen entry. */
export default {
  'depart-icon.png': ['organization-20-filled', 'soft-primary'],
  'department.png': ['organization-20-filled', 'soft-primary'],
  'xj.png': ['text-bullet-list-tree-20-regular', 'primary'],
  'mes_ico_1.png': ['organization-20-regular', 'muted'],
  'mes_icon_1a.png': ['organization-20-filled', 'primary'],
  'mes_icon_0.png': ['people-team-20-regular', 'muted'],
  'mes_icon_0a.png': ['people-team-20-filled', 'primary'],
  'mes_icon_3.png': ['person-heart-20-regular', 'muted'],
  'mes_icon_3a.png': ['person-heart-20-filled', 'primary'],
  'mes_icon_2.png': ['people-community-20-regular', 'muted'],
  'mes_icon_2a.png': ['people-community-20-filled', 'primary'],
} satisfies IconTable
