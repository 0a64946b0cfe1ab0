/** Leads back to the list, and closes the tab that is done. */
export const toList = (done: string) => ({
  path: 'formList',
  title: '智能填表',
  props: {},
  icon: 'list3.png',
  isIdentical: true,
  close: [done],
})
