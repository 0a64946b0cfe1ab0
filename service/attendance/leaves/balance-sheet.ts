/*
 * Changes many leave balances at once by way of a workbook. One call writes a template with
 * everybody's present balances beside empty columns for new ones; the other reads it back, decides
 * for each filled cell whether to bring the balance to the new amount, move its end date or leave
 * it, and hands the result to a job. The balances printed in the template return with the upload
 * and show whether anything has moved since. What a sheet has already brought is kept under its
 * sender and file, so sending it again does not repeat the change.
 */
import { number, optional, pipe, transform } from 'valibot'
import { type Member, refuse, type Tell } from '../../frame.ts'
import { type FilledRow, sentSheets, SHEET_NUMBER, sheetNumber } from '../../ground/edited-sheets.ts'
import {
  readAll,
  type SheetColumn,
  readSheet,
  refuseRows,
  SYSTEM_NUMBER,
  writeSheet,
} from '../../ground/workbooks.ts'
import { day } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, num, orText } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { MOST } from './balances.ts'
import { hoursInUnit, hoursInWords, inUnit, type LeaveKind, unitName } from './kinds.ts'

const END = '过期日期'
const NO_END = '无'
/**
 * These titles link the two calls: the upload finds its columns by the very strings the template
 * was written with. They contain the name and unit of the kind, so renaming a kind changes the
 * title that is looked for.
 */
const present = (kind: LeaveKind) => `${kind.vacation_name}现有余额（${unitName(kind)}）`
const wanted = (kind: LeaveKind) => `${kind.vacation_name}改为（${unitName(kind)}）`

/** Under which name a row holds the balance as it was when the template was made. */
const seen = ({ vacation_setting_id }: LeaveKind) => `seen_${vacation_setting_id}`

/** Where nothing is filled in, the balance stays. */
const orAmount = pipe(
  orText(),
  transform((cell) => (cell ? Number(cell) : undefined)),
  optional(number()),
  transform((value) => (value === undefined || (value >= 0 && value <= MOST) ? value : refuse(''))),
)

/** By the names of their columns. */
type Amounts = Partial<Record<string, number>>

/** A workbook of everybody, in which people write down new balances. */
export function leaveBalanceSheet(house: House) {
  const { service, people, leaves, files, jobs } = house
  const { balances } = leaves
  const { get, post } = service.for('holiday_balance')

  get(
    'desktop/excel.Excel/exportStaffVacationBalanceTypeData',
    { vacation_setting_id: ids },
    (me, { vacation_setting_id: chosen }) => {
      // The chosen ids are matched against the company's own kinds with a balance, so foreign or
      // unknown ids simply drop out.
      const kinds = leaves
        .withBalance(me.customer_id)
        .filter((kind) => chosen.includes(kind.vacation_setting_id))
      if (!kinds.length) refuse('请选择假期类型')
      const columns: SheetColumn<Staff>[] = [
        { title: SYSTEM_NUMBER, value: (staff) => staff.staff_id },
        { title: '姓名', value: (staff) => staff.real_name },
        { title: '手机号', value: (staff) => staff.mobile, width: 14 },
        { title: '部门', value: (staff) => staff.depart_name },
        ...kinds.flatMap((kind) => [
          { title: present(kind), value: (staff: Staff) => inUnit(kind, balances.left(staff, kind)) },
          { title: wanted(kind), value: () => '' },
        ]),
        { title: END, value: () => '' },
        { title: '理由', value: () => '', width: 40 },
        sheetNumber(),
      ]
      const everybody = people.colleagues(me.customer_id)
      return files.made(me, () => writeSheet('假期余额修改模板', columns, everybody))
    },
  )

  // One wish for one colleague and one kind. It carries ids, and the job looks up the kind and the
  // staff member again when it runs.
  interface Change {
    row: number
    me: Member
    staff_id: number
    vacation_setting_id: number
    given: Parameters<typeof balances.bringTo>[3]
    /** He keeps the hours that he has, and can only use them until a later day: all, or what the sheet had ended on one. */
    later?: { from?: string | undefined }
  }
  // `later` chooses the path: with it the hours stay and just the end date moves, without it the
  // balance is brought to `given.hours`. A kind that no longer keeps a balance by then is passed
  // over.
  const change = jobs.many('import balances', (wish: Change) => {
    const { me, staff_id, vacation_setting_id: id, given, later } = wish
    const kind = leaves.withBalance(me.customer_id).find((one) => one.vacation_setting_id === id)
    const staff = people.staff(staff_id)!
    if (kind && later) balances.lengthen(staff, kind, given.end_date, later.from)
    else if (kind) balances.bringTo(me, staff, kind, given)
  })
  const sheets = sentSheets(house)
  /** As other sheets that are filled in: where nothing is, the balance stays. */
  function filledIn(
    kinds: readonly LeaveKind[],
    { staff_id, number, end_date }: { staff_id: number; number: string; end_date: string },
    amounts: Amounts,
  ): FilledRow {
    // `??` keeps a zero as '0' and turns just a missing amount into an empty text.
    const texts = (amountOf: (kind: LeaveKind) => number | undefined) =>
      Object.fromEntries(kinds.map((kind) => [kind.vacation_setting_id, String(amountOf(kind) ?? '')]))
    // If the template said 10 and the colleague's new amount is 12, `made` holds '10' and
    // `written` holds '12'. With the cell left empty both hold '10'.
    const made = texts((kind) => amounts[seen(kind)])
    return {
      staff_id,
      made: { ...made, [SHEET_NUMBER]: number },
      written: {
        ...texts((kind) => amounts[kind.vacation_setting_id] ?? amounts[seen(kind)]),
        // Kept also where it was left empty.
        ...(kinds.some((kind) => amounts[kind.vacation_setting_id] !== undefined) && {
          [END]: end_date || NO_END,
        }),
      },
    }
  }
  post('desktop/excel.Excel/batchModifyBalance', {}, (me, _, [file]) => async (tell: Tell) => {
    const kinds = leaves.withBalance(me.customer_id)
    // Two columns for each kind: the plain id holds the wanted amount, the `seen` name the balance
    // printed in the template.
    const amounts = kinds.flatMap((kind) => [
      [String(kind.vacation_setting_id), wanted(kind)] as const,
      [seen(kind), present(kind)] as const,
    ])
    const sheet = await readSheet(file, {
      staff_id: [SYSTEM_NUMBER, num],
      end_date: [END, day(END), 'may be missing'],
      reason: ['理由', orText(), 'may be missing'],
      number: [SHEET_NUMBER, orText(), 'may be missing'],
      ...Object.fromEntries(amounts.map(([id, title]) => [id, [title, orAmount, 'may be missing'] as const])),
    })
    const everybody = new Map(people.colleagues(me.customer_id).map((staff) => [staff.staff_id, staff]))
    const sent = { by: me.staff_id, about: 'balances', file: file!.name }
    const earlier = sheets.earlier(sent)
    const rows: FilledRow[] = []
    const wishes = await readAll(sheet, ({ row, staff_id, end_date, reason, number, ...cells }) => {
      const staff = everybody.get(staff_id) ?? refuse('员工不存在或已离职')
      const filled = filledIn(kinds, { staff_id, number, end_date }, cells as Amounts)
      // What an earlier sending of this sheet wrote for the row, as texts by kind and END.
      const brought = earlier(filled)
      rows.push(filled)
      return kinds.flatMap((kind): Change[] => {
        const { vacation_setting_id } = kind
        const amount = (cells as Amounts)[vacation_setting_id]
        // An empty cell means no wish, whereas 0 is an amount and empties the balance.
        if (amount === undefined) return []
        const given = { hours: amount * hoursInUnit(kind), end_date, reason: reason || '批量修改余额' }
        const left = balances.left(staff, kind)
        // Compared as texts, since that is how amounts are kept: a cell of 5.0 gives '5' and
        // matches.
        const isBrought = brought[vacation_setting_id] === String(amount)
        if (isBrought || given.hours === left) {
          // An earlier version kept what was brought without its day.
          const known = brought[END] ?? (isBrought && end_date)
          // When the same amount was brought before, only what that sending had ended on its day
          // is to be moved; otherwise there is no such limit.
          const from = isBrought ? brought[END] : undefined
          const ending = end_date === known ? [] : balances.endingBefore(staff, kind, end_date, from)
          if (!ending.length) return []
          if (ending.some(({ can_edit }) => !can_edit))
            refuse(`${staff.real_name}的${kind.vacation_name}有加班所得，其过期日期不能修改`)
          return [{ row, me, staff_id, vacation_setting_id, given, later: { from } }]
        }
        // What was granted or taken since would be undone without a word.
        if ({ ...filled.made, ...brought }[vacation_setting_id] !== String(inUnit(kind, left)))
          refuse(
            `${staff.real_name}的${kind.vacation_name}余额已变为${hoursInWords(kind, left)}，请重新下载模板`,
          )
        // Reached when the balance is still what was last written for it. Say the template showed
        // 10 and an earlier sending made it 12: a corrected sheet asking for 15 passes while 12 is
        // left, but is refused once leave has brought it to 11.
        return [{ row, me, staff_id, vacation_setting_id, given }]
      })
    })
    const changes = wishes.flat()
    // Refusing here also means that a sheet without changes is not kept.
    if (!changes.length) refuse('没有需要修改的余额，请在“改为”一列填写新的余额')
    await change(changes, tell, refuseRows)
    // Kept after the changes have gone through, so a failure does not leave amounts recorded as
    // brought. Rows without a change are kept too.
    sheets.keep(sent, rows)
  })
}
