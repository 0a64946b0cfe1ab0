import type { Id } from '@bridge'

/** To fill it in, to read what one has answered, or to answer anew. */
export type FillMode = 'write' | 'lookInfo' | 'anewData'
export const fillTab = (questionnaire_list_id: Id, type: FillMode) => ({
  path: 'fillForm',
  title: '填写表单',
  icon: 'list28.png',
  props: { questionnaire_list_id, type },
  isIdentical: true,
})
/** In the address of the module: `item` is the tab that it opens with. */
export const FORM_JUMP = 'questionnaire_other'

/** Leads back to the list, and closes the tab that is done. */
export const toList = (done: string) => ({
  path: 'formList',
  title: '智能填表',
  props: {},
  icon: 'list3.png',
  isIdentical: true,
  close: [done],
})
