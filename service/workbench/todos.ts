import { refuse } from '../frame.ts'
import { paged } from '../ground/pages.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { isMoment, must, orNum, orText } from '../input.ts'
import type { Staff } from '../people/directory.ts'

const LONGEST = 2_000
const MOMENT = 'YYYY-MM-DD HH:mm:ss'

/**
 * What people have to do, each his own, in the order in which it is due. They note it down themselves, or the service
 * does, as long as it isn't settled:
 *
 *     todos.give(minder, 'contract 7', { content: '王芳的合同2026-04-10到期', date: '2026-04-10 09:00:00' })
 *     todos.end(customer_id, 'contract 7')
 */
export function openTodos({ service, people }: Pick<House, 'service' | 'people'>) {
  const store = records({ service, people }, 'todos', {
    id: 'agency_matters_id',
    fields: {
      content: must('请输入内容', LONGEST),
      date: must('请选择日期'),
      is_complete: orNum(),
      /** Of those that the service gives: what it knows them by, and whose contracts they are about. */
      about: orText(),
      contract_staff_id: orNum(),
    },
    by: ['is_complete', 'about'],
    search: ['content'],
    order: 'date',
    own: true,
    quiet: true,
    check({ date }) {
      if (date.length !== MOMENT.length || !isMoment(date)) refuse('日期格式不正确')
    },
  })
  /** Tells the person's windows. */
  const changed = (account: number) => service.push(account, { action: 'agency_matters' })
  return {
    store,
    changed,
    /** Given once more, it only follows what has changed; what he has done stays done. */
    give(to: Staff, about: string, todo: { content: string; date: string; contract_staff_id?: number }) {
      const [known] = store.all(to, { about })
      if (known?.content === todo.content && known.date === todo.date) return
      if (known) store.change(to, { agency_matters_id: known.agency_matters_id, ...todo, is_complete: 0 })
      else store.add(to, { contract_staff_id: 0, ...todo, about, is_complete: 0 })
      changed(to.staff_account_id)
    },
    /** Nobody has to do it any more, or only one. */
    end(customer_id: number, about: string, but = 0) {
      const had = service.db
        .prepare<[number, string, number], number>(
          'DELETE FROM todos WHERE customer_id = ? AND about = ? AND staff_id <> ? RETURNING staff_id',
        )
        .pluck()
        .all(customer_id, about, but)
      for (const staff_id of had) changed(people.staff(staff_id)!.staff_account_id)
    },
  }
}
export type Todos = ReturnType<typeof openTodos>

/** The calls by which people see to them. */
export function todos({ service, todos: { store: todos, changed } }: House) {
  const { get, post } = service
  const call = (name: string) => `desktop/hr.AgencyMatters/${name}`

  get(
    call('list'),
    { ...todos.query, is_complete: orNum(), order: orNum(), content: orText() },
    (me, { is_complete, order, content, ...page }) => {
      const found = todos.all(me, { is_complete, search_value: content })
      return { agency_matters_list: paged(order === 2 ? found.reverse() : found, page) }
    },
  )

  const { content, date } = todos.fields
  post(call('add'), { content, date }, (me, todo) => {
    changed(me.staff_account_id)
    return todos.add(me, { ...todo, is_complete: 0, about: '', contract_staff_id: 0 })
  })

  post(call('complete'), todos.chosen, (me, { agency_matters_id: chosen }) => {
    const there = chosen.filter((id) => todos.find(me, id))
    if (!there.length) refuse('待办不存在或已被删除')
    for (const agency_matters_id of there) todos.change(me, { agency_matters_id, is_complete: 1 })
    changed(me.staff_account_id)
  })

  post(call('delete'), todos.chosen, (me, chosen) => {
    todos.remove(me, chosen)
    changed(me.staff_account_id)
  })
}
