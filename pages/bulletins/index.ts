/*
 * Declares the pages for institutions and notices, the groups nested in them and their menu
 * entries. A page's name ties `pages`, `kept`, `navigation` and `bulletinKinds` together, so a
 * rename has to reach all four.
 */
import { group, type Module, page } from '@/kit/module.ts'

/**
 * `satisfies` checks the shape against Module without widening the type to it.
 */
export default {
  pages: [
    page('customerInstitutionNew', 'CustomerInstitutionNew', () => import('./Institutions.vue'), {
      children: [group('institution', 'Institution', [group('infor', 'CustomerInstitutionDetail', [])])],
    }),
    page('customerNoticeNew', 'CustomerNoticeNew', () => import('./Notices.vue'), {
      children: [
        group('customer_notice', 'CustomerNotice', []),
        group('notice', 'Notice', [group('infor', 'CustomerNoticeDetail', [])]),
      ],
    }),
  ],
  kept: ['CustomerInstitutionNew', 'CustomerNoticeNew'],
  navigation: [
    { place: 3, path: '/customerInstitutionNew', name: 'CustomerInstitutionNew', label: '企业制度' },
    { place: 4, path: '/customerNoticeNew', name: 'CustomerNoticeNew', label: '企业公告' },
  ],
} satisfies Module
