/*
 * Answers the lists of approvals: those a person has sent, has to decide, has handled or was sent
 * a copy of, and those of one month. Each call picks a condition for its list and hands it to
 * `find`, which adds the filters asked for, reads one page and passes every row to `present` for
 * the names, states and deciders a client shows. `countWaiting` stands apart and only counts the
 * requests somebody has to decide on.
 */
import { type Member, refuse, type Service } from '../frame.ts'
import { paging, selectPage } from '../ground/pages.ts'
import { personName } from '../ground/person-name.ts'
import type { House } from '../house.ts'
import { num, orNum, orText, text } from '../input.ts'
import { type Approvals, APPROVALS } from './approvals.ts'
import { ApprovalStatus, ApprovalType, PlaceStatus, APPROVAL_STATUS_NAMES } from './codes.ts'
import { monthCount } from './month.ts'
import { type FilledLine, question } from './store.ts'

/** What lists are narrowed to. */
const query = {
  ...paging,
  search_value: orText(),
  approval_type: orText('0'),
  template_id: orNum(),
  status: orNum(),
  beginTime: orText(),
  endTime: orText(),
  finishStart: orText(),
  finishEnd: orText(),
  type: orNum(),
}
/**
 * The `type` of a call is missing here, since it only chooses between lists and never reaches the
 * filters.
 */
interface Query {
  page: number
  page_size: number
  search_value: string
  approval_type: string
  template_id: number
  status: number
  beginTime: string
  endTime: string
  finishStart: string
  finishEnd: string
}

/**
 * The filters that the month's list leaves open; it sets type, time and page itself.
 */
const NO_FILTER = { search_value: '', template_id: 0, status: 0, finishStart: '', finishEnd: '' }

/**
 * A row as the database gives it: `lines` and `items` are still JSON text, which `present` parses.
 */
interface Row {
  staff_approval_id: number
  approval_type: number
  template_id: number
  approval_name: string
  approval_no: string
  approval_title: string
  promoter: number
  approval_status: ApprovalStatus
  flow_id: number
  lines: string
  /** Of expenses: their items. */
  items: string | null
  create_time: string
  finish_time: string
}

/** Which approvals a list holds; `@me` is the person's staff id. */
const MINE = 'a.promoter = @me'
const idsIn = (tables: string, where: string) => `SELECT staff_approval_id FROM ${tables} WHERE ${where}`
const placesWith = (...parts: PlaceStatus[]) =>
  idsIn('approval_places', `staff_id = @me AND status IN (${parts.join()})`)
const WAITING = placesWith(PlaceStatus.deciding)
/**
 * Whoever passed a request on keeps it among those he has handled.
 */
const HANDLED = placesWith(PlaceStatus.agreed, PlaceStatus.refused, PlaceStatus.transferred)
const COPIED = idsIn('approval_copies', 'staff_id = @me')
/**
 * This can be appended because `COPIED` ends with its WHERE clause.
 */
const UNREAD = `${COPIED} AND is_read = 0`
/** Who is called so by now. */
const CALLED = `SELECT staff_id FROM staff JOIN accounts USING (staff_account_id)
  WHERE instr(lower(real_name), lower(@called))`
/** In any of these. */
const among = (...these: string[]) => `a.staff_approval_id IN (${these.join(' UNION ')})`

/**
 * A person may hold several places in one request, which still counts once.
 */
export const countWaiting = ({ db }: Service, staff_id: number) =>
  db
    .prepare<[number], number>(
      `SELECT count(DISTINCT staff_approval_id) FROM approval_places WHERE staff_id = ? AND status = ${PlaceStatus.deciding}`,
    )
    .pluck()
    .get(staff_id)!

/** The lists of the approval centre and of each form. */
export function approvalLists(house: House, approvals: Approvals) {
  const { service, people } = house
  const { db } = service

  // `which` is SQL about the table under its alias `a`. The filters are joined to it with AND, so
  // each can only narrow the list.
  function find(me: Member, which: string, query: Query) {
    // Times are compared as text, where a bare date comes before every time of its day. 2026-03-14
    // therefore becomes 2026-03-14 23:59:59; an empty value stays empty and sets no limit.
    const upTo = (time: string) => (time.length === 10 ? `${time} 23:59:59` : time)
    // An empty text or a 0 here drops its condition below, and a type that isn't a number becomes
    // 0 as well. With a template id the type isn't looked at, as a company's own templates all
    // have type 0. Requests still open have an empty finishing time, which would pass any upper
    // limit and so is ruled out there.
    const values = {
      me: me.staff_id,
      search: query.search_value.trim().toLowerCase(),
      called: personName(query.search_value),
      type: Number(query.approval_type) || 0,
      template: query.template_id,
      status: query.status,
      from: query.beginTime,
      to: upTo(query.endTime),
      finishedFrom: query.finishStart,
      finishedTo: upTo(query.finishEnd),
    }
    // Only what is asked for stands in the query, so that a plain list needs to look at nothing but its index.
    const where = [
      which,
      values.search &&
        `(instr(a.search, @search) OR instr(a.search, lower(@called))
          OR a.promoter IN (${CALLED}) OR a.staff_id IN (${CALLED}))`,
      values.template
        ? 'a.approval_type = 0 AND a.template_id = @template'
        : values.type && 'a.approval_type = @type',
      values.status && 'a.approval_status = @status',
      values.from && 'a.create_time >= @from',
      values.to && 'a.create_time <= @to',
      values.finishedFrom && 'a.finish_time >= @finishedFrom',
      values.finishedTo && "a.finish_time <= @finishedTo AND a.finish_time <> ''",
    ]
      .filter(Boolean)
      .join(' AND ')
    const found = selectPage<Row>(
      db,
      {
        rows: `staff_approval_id, approval_type, template_id, approval_name, approval_no, approval_title, promoter,
          approval_status, flow_id, lines, create_time, finish_time,
          IIF(approval_type = ${ApprovalType.expense}, details ->> 'approve_attr', NULL) AS items`,
        from: `approvals a WHERE ${where}`,
        order: 'a.staff_approval_id DESC',
      },
      values,
      query,
    )
    // The set has each promoter once, however many rows are his, and the person who asks even when
    // the page is empty.
    for (const promoter of new Set([me.staff_id, ...found.data.map((row) => row.promoter)]))
      service.news.read(me.customer_id, APPROVALS, promoter)
    return { ...found, data: found.data.map((row) => present(me, row)) }
  }

  // `flow_id`, `lines` and `items` are split off so that they don't slip into the answer with the
  // rest of the row.
  function present(me: Member, { flow_id, lines: json, items, ...row }: Row) {
    const promoter = people.staff(row.promoter)
    const { approval_title, lines } = question(
      { approval_title: row.approval_title, lines: JSON.parse(json) as FilledLine[] },
      approvals.store.runningFlow({ ...row, flow_id }),
    )
    const flows = approvals.store.flows(row.staff_approval_id)
    const placesIn = (flow_id: number) => approvals.store.steps(flow_id).flatMap((step) => step.people)
    const places = placesIn(flow_id)
    const name = (staff_id: number) => people.staff(staff_id)?.real_name ?? ''
    // Those whose turn it is now, in the current flow only.
    const deciders = places.filter((one) => one.status === PlaceStatus.deciding)
    // An approved request keeps its history while it is on its way back, and after.
    const past = flows
      .flatMap((flow) => placesIn(flow.flow_id))
      .filter((one) => one.status === PlaceStatus.agreed || one.status === PlaceStatus.refused)
    // What is approved still was so from the start, whoever refused to take it back.
    const decisive =
      row.approval_status === ApprovalStatus.approved ? placesIn(flows[0]?.flow_id ?? flow_id) : places
    // If somebody has several places in the flow, his last one counts.
    const own = decisive.filter((one) => one.staff_id === me.staff_id).at(-1)?.status
    // Whoever has neither agreed nor refused sees the state of the request itself. Example: he
    // agreed at first and later refused to take it back. The request is still approved, so the
    // first flow is looked at, and he gets approved, not refused.
    const ownStatus =
      own === PlaceStatus.agreed
        ? ApprovalStatus.approved
        : own === PlaceStatus.refused
          ? ApprovalStatus.refused
          : row.approval_status
    // The new title must come after the spread row, or the stored one would replace it. States go
    // out as text, 330 as "330".
    return {
      ...row,
      approval_title,
      approval_status: String(row.approval_status),
      approval_status_cn: APPROVAL_STATUS_NAMES[row.approval_status],
      sa_approval_status: String(ownStatus),
      promoter_name: promoter?.real_name ?? '',
      promoter_avatar: promoter?.avatar ?? '',
      real_name: promoter?.real_name ?? '',
      avatar: promoter?.avatar ?? '',
      depart_name: promoter?.depart_name ?? '',
      field_serialize: lines.map(([label]) => label),
      value_serialize: lines.map(([, value]) => value),
      approve_attr: items === null ? undefined : (JSON.parse(items) as [label: string, value: unknown][][]),
      curr_approval_list: deciders.map((one) => ({
        staff_id: one.staff_id,
        real_name: name(one.staff_id),
        approval_status: one.status,
      })),
      history_by: [...new Set(past.map((one) => name(one.staff_id)))].join('、'),
      staffApprovalCcBy: places.map((one) => ({
        staff_id: one.staff_id,
        real_name: name(one.staff_id),
        approval_opinion: one.approval_opinion,
        is_hr_handle: 0,
      })),
    }
  }

  // Type 2 asks for what is handled; any other value gives what is waiting.
  service.get('desktop/approval.StaffApproval/myApproval', query, (me, input) =>
    find(me, among(input.type === 2 ? HANDLED : WAITING), input),
  )
  service.get('desktop/approval.StaffApproval/myInitiateApproval', query, (me, input) =>
    find(me, MINE, input),
  )
  // Here type 2 means unread copies, and any other value all of them, read or not.
  service.get('desktop/approval.StaffApproval/myCcApproval', query, (me, input) => ({
    list: find(me, among(input.type === 2 ? UNREAD : COPIED), input),
  }))
  service.post('desktop/approval.StaffApproval/myCcApprovalBatchRead', {}, (me) => approvals.readCopies(me))

  /** What may be attached to a new request: all that the person has had to do with. */
  service.get('desktop/approval.SelfApproval/getOptionalApprovalList', query, (me, input) =>
    find(me, among(idsIn('approvals a', MINE), HANDLED, COPIED), input),
  )
  const month = service.get(
    'desktop/approval.StaffApproval/myMonthCountApproval',
    { ...paging, approval_type: num, month: text },
    (me, { page, page_size, approval_type, month }) => {
      // The month becomes part of both time limits below, so its form is checked first.
      if (!/^\d{4}-\d\d$/.test(month)) refuse('请选择月份')
      const { kinds } = approvals
      // Day 31 will do for shorter months too, as the limits are compared as text: 2026-02-31
      // 23:59:59 comes after all of February and before 2026-03-01. The month is that of sending,
      // not of the dates asked for.
      return {
        ...find(me, MINE, {
          ...NO_FILTER,
          page,
          page_size,
          approval_type: String(approval_type),
          beginTime: `${month}-01`,
          endTime: `${month}-31`,
        }),
        count_data: {
          type_name: kinds.find(me.customer_id, approval_type)?.approval_name ?? '',
          ...monthCount(house, me, approval_type, month),
        },
      }
    },
  )

  return { find, month }
}
