import { group, type Module, notBuilt, page } from '@/kit/module.ts'

export default {
  pages: [
    page('customerInstitutionNew', 'CustomerInstitutionNew', notBuilt, {
      children: [group('institution', 'Institution', [page('infor', undefined, notBuilt)])],
    }),
    page('customerNoticeNew', 'CustomerNoticeNew', notBuilt, {
      children: [
        page('customer_notice', 'CustomerNotice', notBuilt),
        group('notice', 'Notice', [page('infor', undefined, notBuilt)]),
      ],
    }),
  ],
  kept: ['CustomerInstitutionNew', 'CustomerNoticeNew'],
  navigation: [
    { place: 3, path: '/customerInstitutionNew', name: 'CustomerInstitutionNew', label: '企业制度' },
    { place: 4, path: '/customerNoticeNew', name: 'CustomerNoticeNew', label: '企业公告' },
  ],
} satisfies Module
