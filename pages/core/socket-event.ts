/** One frame of the push channel. Which fields it carries depends on the action. */
export interface SocketEvent {
  action?: string
  /** The service's id of this connection. */
  client_id?: string
  msg?: Record<string, unknown>
  notice_data?: Record<string, unknown>
  apply_info?: Record<string, unknown>
  chat_info?: Record<string, unknown>
  [more: string]: unknown
}

/** What a notice tells the client itself, and not its person: its `type`. */
export const ClientNotice = { switched: 99, elsewhere: 100, cancelled: 101 } as const
/** The main window acts on these. */
export const isForClient = (notice: Record<string, unknown> | undefined) =>
  Object.values<number>(ClientNotice).includes(Number(notice?.type))

/** What a notice is about: its `notice_type`. */
export const NoticeType = {
  systemUpdate: 0,
  approval: 1,
  paySlip: 2,
  attendanceException: 3,
  attendanceConfirmation: 4,
  certificate: 5,
  companyNotice: 6,
  institution: 7,
  approvalEfficiency: 8,
  archive: 9,
  care: 10,
  journal: 11,
  smartForm: 13,
} as const
