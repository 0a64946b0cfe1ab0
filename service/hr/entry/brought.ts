import { array, object, type ObjectEntries, optional, string, unknown } from 'valibot'
import { readInput, refuse } from '../../frame.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orNum, text } from '../../input.ts'
import { type Employees, isFilled } from '../employees/employees.ts'
import type { Background } from '../file/background.ts'
import { untouched } from '../file/file-change.ts'
import type { ToldLine } from '../registration/answers.ts'
import { type Brought, broughtFields, isSameLine, type Line, type ToldLists } from './candidate-fields.ts'

type Reader = Parameters<Employees['one']>[0]
/** Who registers, with the employee that he is or was. */
interface Whose {
  staff_employee_id: number
  hired: number
  worked_as: number
}
/** The lines of all lists as he sends them, and the numbers of those that stood there when he began, unless at a poster. */
export interface ToldBrought {
  lines: ToldLine[]
  shown?: number[] | undefined
}
type Lists<L> = { [part in Brought]: (ToldLists[part][0] & L)[] }

const each = <L>(lines: (part: Brought) => object[]) =>
  Object.fromEntries(Object.keys(broughtFields).map((part) => [part, lines(part as Brought)])) as Lists<L>

function read(part: Brought, row: object) {
  const told = readInput(object<ObjectEntries>(broughtFields[part]), row)
  // What lasts has no end, whatever was written there before.
  return Number(told.is_long) ? { ...told, end_date: '' } : told
}

/**
 * Education, jobs, family and training, as people write them down when they register. Who has a file is shown the lines
 * that stand there; of these, only what he changes is his own word.
 */
export function openBrought(house: House, background: Background) {
  const store = records(house, 'candidate_background', {
    id: 'id',
    fields: {
      ...{ staff_employee_id: num, part: text, row: unknown() },
      /** The line of his file that it is about, and the names of what has been changed in it. */
      ...{ of: orNum(), wrote: optional(array(string()), []) },
      /** Who in personnel has added or changed it last, 0 as long as it is all as he has told it at a poster. */
      written_by: optional(num),
    },
    by: ['staff_employee_id'],
    order: 'create_time',
  })
  const rows = (me: Reader, { staff_employee_id }: Pick<Whose, 'staff_employee_id'>) =>
    store.all(me, { staff_employee_id })
  const inFile = (me: Reader, { hired, worked_as }: Whose) =>
    hired || worked_as ? background.asTold(me, hired || worked_as) : undefined

  /** As he has signed them. */
  function signed(me: Reader, one: Pick<Whose, 'staff_employee_id'>) {
    const own = rows(me, one)
    return each<{ id: number; of: number; wrote: string[] }>((part) =>
      own
        .filter((line) => line.part === part)
        .map(({ id, row, of, wrote }) => ({ ...(row as object), id, of, wrote })),
    )
  }

  /** As they are known by now. */
  function present(me: Reader, one: Whose): Lists<{ id: number }> {
    const [own, file] = [signed(me, one), inFile(me, one)]
    if (!file) return own
    return each((part) => {
      const changed = (id: number) => {
        const his = own[part].find(({ of }) => of === id)
        return his && only(his, his.wrote)
      }
      return [
        ...file[part].map((line) => ({ ...line, ...changed(line.id) })),
        ...own[part].filter(({ of }) => !of),
      ]
    })
  }

  const isPresent = (me: Reader, one: Whose, id: number) =>
    Object.values(present(me, one)).some((lines) => lines.some((line) => line.id === id))

  /** A new line, or another text for one that he was shown; `before` is what it said there, if it may have changed since. */
  function write(me: Reader, one: Whose, part: Brought, row: object, id = 0, before: object = {}): number {
    const mine = id ? rows(me, one).find((line) => line.id === id || line.of === id) : undefined
    const known = mine ? mine.row : id && inFile(me, one)?.[part].find((line) => line.id === id)
    if (id && !known) refuse('记录不存在或已被删除')
    // What he has left as he was shown it stays as it is by now.
    const now = present(me, one)[part].find((line) => line.id === id)
    const left = untouched({ ...row, began: { ...before } }, { ...now })
    const line = read(part, { ...(known as object), ...row, ...left })
    const wrote = changedIn(line, read(part, { ...(known as object), ...before, ...left }))
    const record = {
      ...{ staff_employee_id: one.staff_employee_id, part, row: line, of: mine?.of ?? id },
      written_by: me.staff_id || mine?.written_by,
      wrote: [...new Set([...(mine?.wrote ?? []), ...wrote])],
    }
    if (!mine) return store.add(me, record).id
    store.change(me, { ...record, id: mine.id })
    return mine.id
  }

  /** At a poster, what he tells in a list takes the place of what he has told there himself. */
  function toldBefore(me: Reader, one: Whose, lines: ToldLine[]) {
    const told = lines.map(({ list }) => list as string)
    const his = rows(me, one).filter(
      ({ part, of, written_by }) => told.includes(part) && !of && written_by === 0,
    )
    return his.map(({ id }) => id)
  }

  /**
   * His lists from now on. What he was shown and has left out is no longer among them, and stays in his file; what
   * personnel has added meanwhile stays, too.
   */
  function sign(me: Reader, one: Whose, { lines, shown }: ToldBrought) {
    const replaced = shown ?? toldBefore(me, one, lines)
    const wasShown = ({ id, of }: { id: number; of: number }) => shown?.includes(id) || shown?.includes(of)
    const kept: number[] = []
    /** Personnel may have told of the same, or he himself at the poster. */
    function add(part: Brought, line: object) {
      const known = rows(me, one).find(
        (row) =>
          row.part === part &&
          !kept.includes(row.id) &&
          !wasShown(row) &&
          isSameLine(part, row.row as Line, read(part, line)),
      )
      const filled = Object.entries(line).filter(([, value]) => isFilled(value))
      const id = write(me, one, part, known ? Object.fromEntries(filled) : line, known?.id)
      if (!known && !shown) store.change(me, { id, written_by: 0 })
      return id
    }
    for (const { list, line, id, before } of lines)
      if (isPresent(me, one, id)) kept.push(write(me, one, list, line, id, before))
      // Somebody else may have taken away what he has left as it was.
      else if (!id || changedIn(line, before).length) kept.push(add(list, line))
    for (const row of rows(me, one))
      if ((wasShown(row) || replaced.includes(row.id)) && !kept.includes(row.id))
        store.remove(me, { id: [row.id] })
  }

  function strike(me: Reader, one: Whose, id: number) {
    if (!rows(me, one).some((line) => line.id === id))
      refuse(isPresent(me, one, id) ? '请在员工档案中删除' : '记录不存在或已被删除')
    store.remove(me, { id: [id] })
  }

  return { signed, present, write, sign, strike, clear: store.clear }
}
