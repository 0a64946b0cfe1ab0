/*
 * Fetches notices and institutions and turns their rows into one Bulletin shape, so that callers
 * read the same fields for both. The kind decides the path as well as the names of most fields on
 * the wire. Lists and single bulletins pass through the same readBulletin, and the Bulletin that
 * comes out carries the ids that receiveBulletin sends back.
 */
import type { Id } from '@bridge'
import { httpGet, httpPost, type ServiceReply } from '@/core/http.ts'
import { toMinutes } from '@/core/time-label.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import { mapReply } from '@/kit/form/record.ts'
import type { BulletinKind } from './kinds.ts'

/** A notice or institution as one person got it. */
export interface Bulletin {
  /**
   * Of this person's copy; loading and confirming a bulletin go by it.
   */
  id: Id
  /** Of the bulletin itself, which is the same for everybody. */
  ownId: Id
  title: string
  type: string
  /** Who signs for it, and whom it is for. */
  signed: string
  range: string
  /**
   * Comes from `relaese_time` by way of toMinutes.
   */
  time: string
  content: string
  files: StoredFile[]
  /**
   * True where `read_status` is 2, as a number or as text; `isReceived` follows `receive_status`
   * in the same way.
   */
  isRead: boolean
  readers: number
  /** Readers are asked to confirm it. */
  asksReceipt: boolean
  isReceived: boolean
  receipts: number
  byHand: boolean
  byFace: boolean
}
/** On the wire, many fields are named after the kind. */
type Row = Record<string, string | number | null | undefined>

/**
 * Splitting nothing gives one empty part, not an empty list, which is why readBulletin filters its
 * files.
 */
const parts = (text: unknown) => String(text ?? '').split(',')
/**
 * Takes the kind first and gives back a reader of rows, so that a list can pass it straight to
 * `map`.
 */
const readBulletin =
  ({ kind }: BulletinKind) =>
  (row: Row): Bulletin => {
    // For a notice, text('title') reads `notice_title`; null or a missing field doesn't turn into
    // the word "null" or "undefined".
    const text = (name: string) => String(row[`${kind}_${name}`] ?? '')
    // Names belong to files by position, so empty paths may be dropped only after pairing: in
    // "a.pdf,,b.pdf", b.pdf has to take the third name. A file without a name shows its path.
    const names = parts(row[`${kind}_attachment_name`])
    return {
      id: row[`customer_${kind}_staff_id`]!,
      ownId: row[`customer_${kind}_id`]!,
      title: text('title'),
      type: text('type_name'),
      signed: text('signed'),
      range: text('range_message'),
      time: toMinutes(String(row.relaese_time ?? '')),
      content: text('content'),
      files: parts(row[`${kind}_attachment`])
        .map((file_path, at) => ({ file_path, name: names[at]?.trim() || file_path }))
        .filter(({ file_path }) => file_path),
      isRead: Number(row.read_status) === 2,
      readers: Number(row.read_num ?? 0),
      asksReceipt: Number(row.is_sign_receive) !== 0,
      isReceived: Number(row.receive_status) === 2,
      receipts: Number(row.receive_num ?? 0),
      byHand: Number(row.is_hand_sign) === 1,
      byFace: Number(row.is_face_auth) === 1,
    }
  }

/**
 * Only `notice` leads to CustomerNotice, and any other kind to CustomerInstitution: the list of
 * notices is at desktop/staff.CustomerNotice/List.
 */
const path = ({ kind }: BulletinKind, call: string) =>
  `desktop/staff.Customer${kind === 'notice' ? 'Notice' : 'Institution'}/${call}`

export interface BulletinType {
  /**
   * Made text by fetchBulletins, so that it can serve as the `type` of a BulletinQuery.
   */
  id: string
  name: string
}
export interface BulletinQuery {
  /** "0" for all. */
  type: string
  title: string
}
/**
 * `types` comes with each page of the list, so the choice of types needs no call of its own.
 */
interface Page {
  data: Bulletin[]
  total: number
  types: BulletinType[]
}
export const fetchBulletins = async (
  kind: BulletinKind,
  { type, title, page, page_size }: BulletinQuery & { page: number; page_size: number },
): Promise<ServiceReply<Page>> =>
  mapReply(
    await httpGet<{ list: { data: Row[]; total: number }; type_list: Row[] }>(path(kind, 'List'), {
      page,
      page_size,
      [`${kind.kind}_type_id`]: type,
      [`${kind.kind}_title`]: title,
    }),
    ({ list, type_list }) => ({
      data: list.data.map(readBulletin(kind)),
      total: list.total,
      types: type_list.map((one) => ({
        id: String(one[`customer_${kind.kind}_type_id`]),
        name: String(one[`${kind.kind}_type_name`]),
      })),
    }),
  )

/** Whose it is; pages carry it as a watermark. */
export interface Publisher {
  customer_name?: string
  customer_invitation_code?: string
}
/** Whoever loads it has read it. */
export const fetchBulletin = async (kind: BulletinKind, id: Id) =>
  mapReply(
    await httpGet<{ info: Row; customer?: Publisher }>(path(kind, 'Detail'), {
      [`customer_${kind.kind}_staff_id`]: id,
    }),
    ({ info, customer }) => ({ ...readBulletin(kind)(info), publisher: customer ?? {} }),
  )

/** `sign` is the address of a picture, or empty. */
export const receiveBulletin = (kind: BulletinKind, { id, ownId }: Bulletin, sign: string) =>
  httpPost(path(kind, 'Receive'), {
    [`customer_${kind.kind}_staff_id`]: id,
    ...(kind.kind === 'notice' && { customer_notice_id: ownId }),
    sign,
  })

/**
 * No ids are sent: the kind picks the path, and `page_size` is all that goes along.
 */
export const readAllBulletins = (kind: BulletinKind, page_size: number) =>
  httpPost(path(kind, 'ReadAll'), { page_size })
