import { computed } from 'vue'
import { compact, customForm } from '@/kit/custom/form.ts'
import { type Field, type FieldKind, fieldText, itemsOf } from '@/kit/form/fields.ts'
import type { ApprovalDraft } from '../types.ts'
import { approverIds } from './approvers.ts'
import type { Attached, Filling, RequestForm, Workflow } from './request-form.ts'

/** What a new form holds. */
export const blankRecord = <R extends object>({ defaults }: Pick<RequestForm<R>, 'defaults'>) =>
  ({ ...defaults(), file: [], file_img: [] }) as R & Attached

export const fieldsOf = <R extends object, A extends object>(
  { fields }: RequestForm<R, A>,
  filling: Filling<R, A>,
): readonly Field<R>[] => (typeof fields === 'function' ? fields(filling) : fields)

/** What says little in a few words, or isn't the person's own. */
const UNTOLD: readonly FieldKind[] = ['shown', 'own', 'files', 'pictures']

/** How drafts and requests hold what a form is filled in with. */
export function useContent<R extends object, A extends object>(
  form: RequestForm<R, A>,
  state: Workflow<R, A>,
) {
  /** Fields that the company has added to a standard form. */
  const extras = computed(() => customForm(state.settings.custom_field?.fields, 'extra'))
  function extrasAsSent() {
    const custom = extras.value.write(state.record.custom ?? {})
    return custom.length ? { custom: JSON.stringify(custom), fullStructure: compact(custom) } : {}
  }
  const peopleAsSent = () =>
    form.source?.people(state.steps, [...state.approvers, ...state.copies]) ?? {
      approved_by: approverIds(state.approvers),
      cc: approverIds(state.copies),
    }

  /** The record from what a draft or an earlier request holds. */
  function recordOf(content: Record<string, unknown>) {
    if (form.source) return { ...blankRecord(form), ...form.source.read(content, state.settings) }
    const { approved_by: _approvers, cc: _copies, file, file_img, custom, fullStructure, ...own } = content
    const filesOf = (list: unknown) => (Array.isArray(list) ? list : [])
    const stored = [fullStructure, custom].find((list) => itemsOf(list).length)
    return {
      ...blankRecord(form),
      ...own,
      file: filesOf(file),
      file_img: filesOf(file_img),
      ...(extras.value.fields.length && { custom: extras.value.read(stored) }),
    } as R & Attached
  }

  return {
    extras,
    recordOf,
    forDraft: () =>
      (form.source?.draft(state) ?? {
        ...state.record,
        ...form.payload?.(state),
        ...extrasAsSent(),
        ...peopleAsSent(),
      }) as Record<string, unknown>,
    /** Files follow the request once it is there. */
    forSending() {
      const { file: _file, file_img: _pictures, ...own } = (form.payload?.(state) ?? state.record) as Attached
      return { ...own, ...extrasAsSent(), ...peopleAsSent() }
    },
    /** The first things that a draft says: the titles of several are the same. */
    gistOf({ content }: Pick<ApprovalDraft, 'content'>) {
      const filling = { ...state, record: recordOf(content) }
      form.restore?.(filling)
      const told = fieldsOf(form, filling).filter(({ kind }) => !UNTOLD.includes(kind))
      const texts = told.map((field) => fieldText(field, filling.record))
      return texts.filter(Boolean).slice(0, 4).join(' · ')
    },
  }
}
