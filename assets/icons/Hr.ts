import type { IconTable } from '../tints.ts'

export default {
  'self-application1.png': ['people-add-20-filled', 'tile-sky'],
} satisfies IconTable
