import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { type Field, notes, own } from '@/kit/form/fields.ts'
import { addAgencyMatters, type AgencyMatter } from '../api.ts'
import DueInput from './DueInput.vue'

type NewTodo = Pick<AgencyMatter, 'date' | 'content'>
export const todoFields: Field<NewTodo>[] = [
  own(DueInput)('date', '日期', { required: '请选择日期', placeholder: '请选择日期' }),
  notes('content', '内容', { required: '请输入内容', max: 2000 }),
]

/** Asks for something to do; null when the person thinks better of it. */
export const addTodo = () =>
  askFields({
    title: '新建待办',
    keep: 'todo.new',
    fields: todoFields,
    button: '提交',
    width: 360,
    send: (todo: NewTodo) => addAgencyMatters(todo),
  })

/** Shows all of a to-do, where it can be finished; ends when it is closed, and tells whether it was. */
export async function showTodo(todo: AgencyMatter) {
  let finished = false
  await showOver(() => import('./AgencyMatterDialog.vue'), { todo, onFinished: () => (finished = true) })
  return finished
}
