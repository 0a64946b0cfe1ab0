/*
 * Joins a form designed by the company to the general request form. The settings reply brings the
 * field definitions, from which formOf builds a CustomForm that supplies the fields and turns
 * values into the list that is sent, and back again. flow works out the values on which the
 * approvers depend, approvers sends such a condition as JSON text, and stepsOf turns the answer
 * into steps and people.
 */
import type { Id } from '@bridge'
import { mapReply } from '@/kit/form/record.ts'
import { currentStaff } from '@/core/session.ts'
import type { CustomFieldDefinition, CustomValues } from '@/kit/custom/definition.ts'
import { type CustomForm, customForm } from '@/kit/custom/form.ts'
import type { CustomKind } from '@/kit/custom/kinds.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { related } from '../related/related.ts'
import type { ApprovalFormSettings } from '../types.ts'
import {
  type ConditionValue,
  fetchSelfApprovalForm,
  fetchSelfApprovalNodeList,
  submitSelfApproval,
} from './api.ts'
import { conditionOf } from './condition.ts'
import { peopleAsSent, stepsOf } from './steps.ts'

/** Kinds of fields that only approvals have. */
const kinds: Readonly<Record<string, CustomKind>> = {
  'el-link/approval': {
    topOnly: true,
    field: (key, label, _, more) => related(key, label, { ...more, wide: true }),
    read: ({ value }) => value ?? '',
    write: (value) => ({ value: value ?? '' }),
  },
}

interface Settings extends ApprovalFormSettings {
  fields?: CustomFieldDefinition[]
  condition_fields?: ConditionValue[]
}
/**
 * Keyed by the array of definitions itself, so calls with the same settings share one form, and an
 * entry can be collected along with its array. Settings without fields get a new empty array, and
 * thus a new form, at each call.
 */
const forms = new WeakMap<object, CustomForm>()
function formOf({ fields = [] }: Settings): CustomForm {
  const form = forms.get(fields) ?? customForm(fields, 'template', kinds)
  forms.set(fields, form)
  return form
}

/** The page of a form that the company has designed itself. */
export const templateForm = (template_id: Id, name: string) =>
  requestForm<CustomValues>({
    type: ApprovalType.template,
    template_id,
    name,
    defaults: () => ({}),
    fields: ({ settings }) => formOf(settings as Settings).fields,
    flow({ record, settings }) {
      const { fields = [], condition_fields = [] } = settings as Settings
      return conditionOf(condition_fields, fields, record)
    },
    payload: ({ record, settings }) => ({
      template_id,
      field: JSON.stringify(formOf(settings as Settings).write(record)),
      promoter_type: 1,
      approval_type: '0',
      staff_id: currentStaff()?.staff_id,
    }),
    send: submitSelfApproval,
    source: {
      // The rest of the reply keeps fields and condition_fields for formOf and flow;
      // is_self_process is fixed at 1, which marks the approvers as depending on the form's
      // values.
      settings: async () =>
        mapReply(await fetchSelfApprovalForm(template_id), ({ approval_setting_info: info, ...form }) => ({
          ...form,
          icon_path: info.icon,
          approval_describe: info.approval_describe,
          is_self_process: 1,
        })),
      approvers: async (condition) =>
        mapReply(
          await fetchSelfApprovalNodeList({ template_id, condition: JSON.stringify(condition) }),
          ({ approval_list, direct_leader }) => stepsOf(approval_list, direct_leader),
        ),
      // A draft is the list of fields, a request carries it.
      read: (content, settings) =>
        formOf(settings).read(Array.isArray(content) ? content : (content as { field?: unknown }).field),
      // The list goes out bare, not as JSON text like field in payload, so read takes it by its
      // Array.isArray branch.
      draft: ({ record, settings }) => formOf(settings).write(record),
      people: peopleAsSent,
    },
  })
