/*
 * Opens the dialog in which a pay template is named and its items are ticked, and sends the
 * result. Loading turns the reply into the ticked pay_item_ids that the form edits; sending lays
 * them over the full list of items again. That list is shared by loading, the boxes and sending,
 * so it has to be loaded first.
 */
import type { Id } from '@bridge'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { boxes, text } from '@/kit/form/fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import {
  addConfirmTemplate,
  editConfirmTemplate,
  fetchAddConfirmTemplateForm,
  fetchEditConfirmTemplateForm,
  type TemplateItem,
} from './api.ts'

interface Template {
  template_name: string
  items: Id[]
}
/**
 * Only items with this `belong` get a box; the others still travel back with the template.
 */
const SET_FOR_EACH = 1

/** The items of a template that is there already. */
export const tickedIn = (all: readonly TemplateItem[], template: readonly { field_id: Id }[]) =>
  all.map((item) => ({
    ...item,
    check: Number(template.some(({ field_id }) => String(field_id) === String(item.field_id))),
  }))
/**
 * Number lets a `check` of '0' count as unticked, which as plain text would be truthy.
 */
const chosenIn = (all: readonly TemplateItem[]) =>
  all.filter(({ check }) => Number(check)).map(({ pay_item_id }) => pay_item_id)

/** All items as they were, but for those that were ticked or unticked, wherever they stand. */
export function withChosen(all: readonly TemplateItem[], chosen: readonly Id[]) {
  // Several items can share a pay_item_id, so comparing with what was chosen before, not just with
  // `chosen`, keeps an unticked twin of a ticked item unticked.
  const before = chosenIn(all)
  return all.map((item) => {
    const isChosen = chosen.includes(item.pay_item_id)
    return isChosen === before.includes(item.pay_item_id) ? item : { ...item, check: Number(isChosen) }
  })
}

/** Asks for a new template, or for changes to one; null when it stays as it was. */
export function askTemplate(pay_confirm_template_id?: Id) {
  const word = pay_confirm_template_id ? '编辑' : '添加'
  let all: TemplateItem[] = []
  const form = (template_name: string, items: TemplateItem[]): Template => {
    // Kept whole, since the form itself holds only the ids of the ticked items.
    all = items
    return { template_name, items: chosenIn(items) }
  }
  return askFields<Template, unknown>({
    title: `${word}定薪模板`,
    keep: `payTemplate.${pay_confirm_template_id ?? 'new'}`,
    fields: [
      text('template_name', '模板名称', { required: true }),
      boxes('items', '正常工资', () =>
        all
          .filter(({ belong }) => Number(belong) === SET_FOR_EACH)
          .map(({ pay_item_id: value, name: label }) => ({ value, label })),
      ),
    ],
    load: async () =>
      pay_confirm_template_id
        ? mapReply(
            await fetchEditConfirmTemplateForm({ pay_confirm_template_id }),
            ({ info, template_item_list }) =>
              form(info.template_name, tickedIn(template_item_list, info.template_item)),
          )
        : mapReply(await fetchAddConfirmTemplateForm(), ({ template_item_list }) =>
            form('', template_item_list),
          ),
    send({ template_name, items }) {
      // The text holds every item, with a `check` of 0 for those that are not ticked.
      const template = { template_name, template_item: JSON.stringify(withChosen(all, items)) }
      return pay_confirm_template_id
        ? editConfirmTemplate({ ...template, pay_confirm_template_id })
        : addConfirmTemplate(template)
    },
    ok: `${word}定薪模板成功`,
    width: 640,
  })
}
