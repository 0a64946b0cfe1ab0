/*
 * Registers the questionnaire page, its navigation entry and its answer window, whose components
 * are loaded by dynamic import.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [page('questionnaire', 'Questionnaire', () => import('./Questionnaire.vue'))],
  jumps: ['questionnaire'],
  navigation: [{ place: 2, path: '/questionnaire', name: 'Questionnaire', label: '智能填表' }],
  windows: { AnswerDetails: () => import('./statistics/AnswerDetails.vue') },
} satisfies Module
