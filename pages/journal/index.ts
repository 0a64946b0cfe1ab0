import { group, type Module, notBuilt, page } from '@/kit/module.ts'

export default {
  pages: [
    page('knowledgeManagement', 'KnowledgeManagement', notBuilt, {
      children: [
        group('journal', 'Journal', [
          page('receive/:id', 'Receive', notBuilt),
          page('datas', 'Datas', notBuilt),
          page('template', 'Template', notBuilt),
        ]),
      ],
    }),
  ],
  kept: ['KnowledgeManagement'],
  jumps: ['knowledgeManagement'],
  navigation: [{ place: 1, path: '/knowledgeManagement', name: 'KnowledgeManagement', label: '日志汇报' }],
} satisfies Module
