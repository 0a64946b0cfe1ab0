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
