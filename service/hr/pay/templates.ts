/*
 * Keeps each company's salary templates, which are named sets of pay items, and answers the calls
 * that list, add, edit, choose and delete them. Rows hold item numbers but no item names; the
 * names, the default and the single template in use are worked out at each reading by `all`, which
 * also stores the first templates for a company that has none. Listing, deleting, `offered` and
 * `present` go through `all`, while adding and editing work on the stored rows.
 */
import { array, object, pipe, transform } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { json, must, num, orNum } from '../../input.ts'
import { itemName, ITEMS } from './items.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** What a company has that made no templates of its own. */
const FIRST = Object.entries({ 标准薪资: [1, 2, 3, 4], 销售薪资: [1, 2, 6, 4, 5] }).map(
  ([template_name, items]) => ({ template_name, template_item: items.map((field_id) => ({ field_id })) }),
)

/** All items travel with the form, each with its tick. */
const ticked = pipe(
  json(array(object({ field_id: num, check: orNum() }))),
  transform((items) => items.filter(({ check }) => check).map(({ field_id }) => ({ field_id }))),
)
export const withNames = (items: readonly { field_id: number }[]) =>
  items.map(({ field_id }) => ({ id: field_id, field_id, name: itemName(field_id) }))

/** Which pay items are set together when somebody's salary is. */
export function openSalaryTemplates(house: House) {
  const { service } = house
  const stored = records(house, 'salary_templates', {
    id: 'pay_confirm_template_id',
    fields: {
      template_name: must('请输入模板名称'),
      template_item: json(array(object({ field_id: num }))),
      used: orNum(),
    },
    order: 'create_time',
  })
  /** The first stays for good, and is in use until another is chosen. */
  function all(me: Reader) {
    if (!stored.all(me).length) FIRST.forEach((template) => stored.add(me, { ...template, used: 0 }))
    // Read again, since the first templates may only just have been added. `template === inUse`
    // below compares objects, so both have to come from this one array.
    const templates = stored.all(me)
    // Where no row is marked, as right after the first templates are added with `used` 0, the
    // first row counts as the one in use.
    const inUse = templates.find(({ used }) => used) ?? templates[0]
    return templates.map((template, index) => ({
      ...template,
      id: template.pay_confirm_template_id,
      template_item: withNames(template.template_item),
      default: Number(index === 0),
      used: Number(template === inUse),
    }))
  }

  const { get, post } = service.for('staff_roster')
  const call = (name: string) => `desktop/customer.CustomerPayStaff/${name}ConfirmTemplate`
  const form = { template_name: must('请输入模板名称'), template_item: ticked }
  const one = { pay_confirm_template_id: num }
  const itemList = (chosen: readonly { field_id: number }[] = []) =>
    ITEMS.map((item) => ({
      ...item,
      id: item.field_id,
      pay_item_id: item.field_id,
      check: Number(chosen.some(({ field_id }) => field_id === item.field_id)),
    }))
  // Unticked items are gone by now: items 1 and 2 with checks 1 and 0 arrive as item 1 alone, and
  // a form without ticks as an empty list.
  const checked = <T extends { template_item: unknown[] }>(template: T) =>
    template.template_item.length ? template : refuse('请选择定薪项')

  get('desktop/customer.CustomerPayStaff/confirmTemplateList', {}, (me) => ({
    list: {
      data: all(me).map((template) => ({
        ...template,
        template_item: JSON.stringify(template.template_item),
      })),
    },
  }))
  get(call('add'), {}, () => ({ template_item_list: itemList() }))
  post(call('add'), form, (me, template) => stored.add(me, { ...checked(template), used: 0 }))
  const edit = get(call('edit'), one, (me, { pay_confirm_template_id }) => {
    const info = stored.one(me, pay_confirm_template_id)
    return {
      info: { ...info, template_item: withNames(info.template_item) },
      template_item_list: itemList(info.template_item),
    }
  })
  post(call('edit'), { ...one, ...form }, (me, template) => stored.change(me, checked(template)))
  post(call('use'), one, (me, { pay_confirm_template_id: chosen }) => {
    stored.one(me, chosen)
    // With 3, 5 and 8 stored and 5 chosen, they get 0, 1 and 0. A number that none of them has
    // would clear every mark.
    for (const { pay_confirm_template_id } of stored.all(me))
      stored.change(me, { pay_confirm_template_id, used: Number(pay_confirm_template_id === chosen) })
  })
  post(call('delete'), one, (me, { pay_confirm_template_id }) => {
    // `default` exists only in what `all` returns. The one in use may be deleted, and then the
    // first takes its place.
    if (all(me).find((one) => one.pay_confirm_template_id === pay_confirm_template_id)?.default)
      refuse('默认模板不能删除')
    stored.remove(me, { pay_confirm_template_id: [pay_confirm_template_id] })
  })

  /** The one in use comes first. */
  const offered = (me: Reader) => all(me).toSorted((a, b) => b.used - a.used)

  return {
    all,
    offered,
    /** The number of that template, or of the one in use where it is gone. */
    present(me: Reader, id: number) {
      // With 5 in use before 3 and 8, asking for 8 gives 8, and asking for 5 or for a missing 9
      // gives 5.
      const [usual, ...others] = offered(me)
      return others.some((one) => one.id === id) ? id : usual!.id
    },
    edit,
  }
}
export type SalaryTemplates = ReturnType<typeof openSalaryTemplates>
