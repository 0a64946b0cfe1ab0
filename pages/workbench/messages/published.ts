import type { SocketEvent } from '@/core/socket-event.ts'

const PUBLISHED = [6, 7]

/** Whether a push is about a notice or an institution of the company. */
export const isPublished = ({ notice_data }: SocketEvent) =>
  PUBLISHED.includes(Number(notice_data?.notice_type))
