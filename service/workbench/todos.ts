import { refuse } from '../frame.ts'
import { paged } from '../ground/pages.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { isMoment, must, orNum, orText } from '../input.ts'

const LONGEST = 2_000
const MOMENT = 'YYYY-MM-DD HH:mm:ss'

/** What people have to do, each his own, in the order in which it is due. */
export function todos(house: House) {
  const { service } = house
  const todos = records(house, 'todos', {
    id: 'agency_matters_id',
    fields: { content: must('请输入内容', LONGEST), date: must('请选择日期'), is_complete: orNum() },
    by: ['is_complete'],
    search: ['content'],
    order: 'date',
    own: true,
    quiet: true,
    check({ date }) {
      if (date.length !== MOMENT.length || !isMoment(date)) refuse('日期格式不正确')
    },
  })
  const { get, post } = service
  const call = (name: string) => `desktop/hr.AgencyMatters/${name}`
  /** Tells the person's other windows. */
  const changed = (account: number) => service.push(account, { action: 'agency_matters' })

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
    return todos.add(me, { ...todo, is_complete: 0 })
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
