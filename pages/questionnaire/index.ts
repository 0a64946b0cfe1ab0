import { type Module, notBuilt, page } from '@/kit/module.ts'

export default {
  pages: [page('questionnaire', 'Questionnaire', notBuilt)],
  kept: ['Questionnaire'],
  jumps: ['questionnaire'],
  navigation: [{ place: 2, path: '/questionnaire', name: 'Questionnaire', label: '智能填表' }],
  windows: { AnswerDetails: notBuilt },
} satisfies Module
