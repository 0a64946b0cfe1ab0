import { boolean, looseObject, nullish, number, optional, string, union, type InferOutput } from 'valibot'

/** The service sends its numbers now as numbers, now as text. */
export const id = union([number(), string()])
export type Id = InferOutput<typeof id>

/** The signed-in person as the host knows him. */
export const sessionIdentity = looseObject({
  staff_id: nullish(id),
  staff_name: nullish(string()),
  customer_id: nullish(id),
  staff_account_id: nullish(id),
})
export type SessionIdentity = InferOutput<typeof sessionIdentity>

/** What a record of the tray tells about: its `show_bb_type`. */
export const TrayKind = { chat: 1, notice: 2, friendRequest: 3, addedToGroup: 4, groupRequest: 5 } as const
export type TrayKind = (typeof TrayKind)[keyof typeof TrayKind]

/** A push of the service, shaped for the tray. `new_M_id` and `tray_notice_count` are the host's. */
export const trayMessage = looseObject({
  show_bb_type: number(),
  name: nullish(string()),
  title: nullish(string()),
  content: nullish(string()),
  last_msg_content: nullish(string()),
  chat_id: nullish(id),
  customer_id: nullish(id),
  uid: nullish(id),
  group_id: nullish(id),
  notice_type: nullish(id),
  type: nullish(id),
  notice_base_title: nullish(string()),
  /** False for what is only listed, such as a muted chat. */
  flashes: optional(boolean()),
  tray_notice_count: nullish(number()),
  new_M_id: optional(string()),
})
export type TrayMessage = InferOutput<typeof trayMessage>
