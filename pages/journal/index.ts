/*
 * Registers the journal pages below one parent page, each loaded by its own import when needed.
 * The parent's path and name recur in kept, jumps and navigation and have to change together.
 */
import { group, type Module, page } from '@/kit/module.ts'

export default {
  pages: [
    page('knowledgeManagement', 'KnowledgeManagement', () => import('./KnowledgeManagement.vue'), {
      children: [
        group('journal', 'Journal', [
          page('receive/:id', 'Receive', () => import('./list/Receive.vue')),
          page('datas', 'Datas', () => import('./statistics/Datas.vue')),
          page('template', 'Template', () => import('./templates/TemplateManagement.vue')),
        ]),
      ],
    }),
  ],
  kept: ['KnowledgeManagement'],
  jumps: ['knowledgeManagement'],
  navigation: [{ place: 1, path: '/knowledgeManagement', name: 'KnowledgeManagement', label: '日志汇报' }],
} satisfies Module
