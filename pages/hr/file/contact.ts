import { type Field, text } from '@/kit/form/fields.ts'

/** How somebody is reached, and who is told when something happens to him. */
export interface Contact {
  mobile: string
  qq: string
  wechat_number: string
  mailbox: string
  work_phone: string
  work_qq: string
  work_wechat_number: string
  work_mailbox: string
  current_address: string
  urgent_contact: string
  urgent_contact_number: string
  urgent_relation: string
}

/** Whether another is to be called when something happens. A name that was misspelt is still his. */
const isAnother = (now: Contact, before: Contact) =>
  before.urgent_contact !== '' &&
  now.urgent_contact !== before.urgent_contact &&
  (now.urgent_contact_number !== before.urgent_contact_number ||
    ![...before.urgent_contact].some((character) => now.urgent_contact.includes(character)))

/** What another person is to him has to be said anew. */
const relate = (stored?: Contact) => (contact: Contact) => {
  if (stored && ['', stored.urgent_relation].includes(contact.urgent_relation))
    contact.urgent_relation = isAnother(contact, stored) ? '' : stored.urgent_relation
}

export const contactFields = (stored?: Contact): Field<Contact>[] => [
  text('mobile', '手机号码', { required: true, disabled: () => true }),
  text('qq', 'QQ号'),
  text('wechat_number', '微信号'),
  text('mailbox', '个人邮箱'),
  text('work_phone', '工作电话'),
  text('work_wechat_number', '工作微信号', { placeholder: '请输入微信号' }),
  text('work_qq', '工作QQ号', { placeholder: '请输入QQ号' }),
  text('work_mailbox', '工作邮箱'),
  text('current_address', '现居住地', { placeholder: '请输入详细地址' }),
  text('urgent_contact', '紧急联系人', { changed: relate(stored) }),
  text('urgent_contact_number', '紧急联系人号码', { placeholder: '请输入联系方式', changed: relate(stored) }),
  text('urgent_relation', '与本人关系', { placeholder: '' }),
]
export const contactView = contactFields().map((field) =>
  field.key === 'urgent_contact_number' ? { ...field, label: '紧急联系人联系方式' } : field,
)
