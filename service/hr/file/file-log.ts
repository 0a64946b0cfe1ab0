/*
 * Keeps a log of what is done to the files of employees, as sentences with a time stamp that begin
 * with who did it. Entries come from a ready phrase, from comparing an employee before and after a
 * change, or from `logged`, which wraps the calls of another store. All three ways end in `note`,
 * which adds to the `file_log` records of that employee.
 */
import type { Member } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orText } from '../../input.ts'
import type { Employee } from '../employees/employees.ts'
import { employeeColumns } from '../employees/employee-columns.ts'
import type { CustomFields } from '../registration/custom-fields.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

export interface FileLog {
  /** `log.note(me, staff_id, '上传了毕业证')` */
  note(me: Reader, staff_id: number, what: string): void
  /** What is different now, in the words of the roster. */
  compare(me: Reader, before: Employee, after: Employee): void
  of(me: Reader, staff_id: number): { id: number; date: string; content: string }[]
  clear(me: Reader, whose: { staff_id: number }): void
}

/** Who did what to the files of the employees, and when. */
export function openFileLog(house: House, customFields: CustomFields): FileLog {
  const { service, people } = house
  // Entries hold finished text, so later changes of names or titles don't alter what was logged.
  const log = records(house, 'file_log', {
    id: 'id',
    fields: { staff_id: num, date: orText(), content: orText() },
    by: ['staff_id'],
  })
  // `me` is who acts and `staff_id` is whose file it is. If no person is found for `me`, the
  // sentence begins with 系统.
  const note = (me: Reader, staff_id: number, what: string) =>
    void log.add(me, {
      staff_id,
      date: service.clock.stamp(),
      content: `${people.staff(me.staff_id)?.real_name ?? '系统'}${what}`,
    })
  return {
    note,
    compare(me, before, after) {
      // What follows from others or from the calendar is no change of its own.
      const columns = employeeColumns(house, me).filter(
        ({ field, read }) => read && field !== 'c_company_ame',
      )
      // The company's own fields are compared in the same way as the columns of the roster.
      const changed = [...columns, ...customFields.columns(me)].flatMap(({ title, value }) => {
        const [from, to] = [value(before), value(after)]
        // Empty values and 0 both read as 空, so going from nothing to 3 gives 由“空”改为“3”.
        return from === to ? [] : `${title}由“${from || '空'}”改为“${to || '空'}”`
      })
      // Leaves out the time of the update, which would make two otherwise equal records differ,
      // and `custom`, whose fields are compared above.
      const rest = ({ update_time: _time, custom: _own, ...record }: Employee) => JSON.stringify(record)
      // However many columns differ, one entry names them all. The general sentence is for
      // differences that no column shows.
      if (changed.length) note(me, after.staff_id, `将${changed.join('，')}`)
      else if (rest(before) !== rest(after)) note(me, after.staff_id, '更新了员工档案')
    },
    of: (me, staff_id) => log.all(me, { staff_id }),
    clear: log.clear,
  }
}

/**
 * Parameters of type `never` let stores with records of any shape fit; the calls below cast to
 * match.
 */
interface Kept {
  find(me: Reader, id: number): { staff_id: number } | undefined
  add(me: Reader, record: never): unknown
  change(me: Reader, record: never): void
  remove(me: Reader, chosen: never): void
}
/** The calls of a kind of records about employees, which also stand in the log. */
export function logged<S extends Kept>(log: FileLog, title: string, id: string, store: S) {
  // Without an owner nothing is logged, but the call still goes on to the store.
  const note = (me: Reader, staff_id: number | undefined, did: string) =>
    staff_id && log.note(me, staff_id, `${did}了${title}`)
  return {
    add(me: Reader, record: { staff_id: number }) {
      note(me, record.staff_id, '新增')
      return store.add(me, record as never)
    },
    change(me: Reader, record: Record<string, unknown>) {
      // The owner is taken from the stored record, not from what the caller sends.
      note(me, store.find(me, record[id] as number)?.staff_id, '修改')
      store.change(me, record as never)
    },
    remove(me: Reader, chosen: Record<string, number[]>) {
      // Owners must be looked up before the removal, as the records can't be found afterwards.
      // Three ids make three entries.
      for (const one of chosen[id]!) note(me, store.find(me, one)?.staff_id, '删除')
      store.remove(me, chosen as never)
    },
  } as object as Pick<S, 'add' | 'change' | 'remove'>
}
