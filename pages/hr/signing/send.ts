/*
 * Leads from the choice of a template to contracts that are sent, and saves the documents of
 * contracts. One person is handled in the UseTemplate window, which answers with the message to
 * show; many are handled by askFields, after the template's blanks have been fetched. Where a
 * window gives back nothing, no message follows. saveDocuments passes the numbers of all
 * contracts, but record ids only of those that have one.
 */
import type { Id } from '@bridge'
import { toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { saveReply } from '@/kit/files/save-reply.ts'
import { batchDownloadContract, fetchContractFillKeys, mutilFillKeys } from './api.ts'
import { checkSending } from './before-sending.ts'
import { batchFields, blanksIn, type ContractForm } from './contract-form.ts'
import { type ContractTemplate, NO_BLANKS } from './templates.ts'

/** What the window is told in which contracts are made from a template. */
export type UsedTemplate = Pick<
  ContractTemplate,
  | 'template_id'
  | 'customer_contract_company_name'
  | 'customer_contract_company_id'
  | 'contract_type'
  | 'contract_type_name'
> & { staff_id_contract: Id; real_name: string; renews?: boolean }

interface Person {
  staff_id: Id
  real_name: string
}

/** Sends somebody a contract to sign, from a template that is chosen first. */
export const sendContract = ({ staff_id, real_name }: Person, title: string, renews = false) =>
  chooseTemplate(title, async (template) => {
    const { template_id, customer_contract_company_name, customer_contract_company_id } = template
    const { contract_type, contract_type_name } = template
    const used: UsedTemplate = {
      ...{ template_id, customer_contract_company_name, customer_contract_company_id },
      ...{ contract_type, contract_type_name, staff_id_contract: staff_id, real_name, renews },
    }
    const sent = await openDialog<string>('UseTemplate', {
      title: '使用模版签署合同',
      winId: 'useTemplate',
      size: { width: 1080, height: 680, resizable: false },
      props: { ...used },
    })
    if (sent) toast.success(sent)
  })

/** Sends many people contracts to sign, with what stands in them from a sheet. */
export const sendContracts = (
  people: readonly Person[],
  title: string,
  missing: string,
  onSent: () => void,
) =>
  chooseTemplate(title, async (template) => {
    const { template_id } = template
    // Asked without staff_id, since these blanks serve all the people and not one person's file.
    // Without a reply the next window isn't opened.
    const known = await useAction(fetchContractFillKeys, { failed: NO_BLANKS }).run({ template_id })
    if (!known) return
    const { keys } = known.data
    const about = {
      template,
      keys: () => keys,
      staff_ids: () => people.map(({ staff_id }) => staff_id),
      note: '您可在花名册中选择员工后下载模板，我们将自动匹配姓名手机号。也可以直接下载模板，填写信息后导入。',
    }
    // keep names the template and the people in their order: template 7 for staff 12 and 15 gives
    // contracts.send.7.12.15, so another selection has another key.
    const sent = await askFields({
      title: '选择',
      keep: `contracts.send.${template_id}.${people.map(({ staff_id }) => staff_id).join('.')}`,
      width: 720,
      columns: 2,
      fields: batchFields(template.contract_type, about, missing),
      record: {
        doc_title: template.template_name,
        contract_type_name: template.contract_type_name,
      },
      isNew: true,
      // The type's name is only shown and therefore taken out, and of the sheet only fill_data
      // goes into the body.
      async send({ sheet, contract_type_name: _, ...form }: ContractForm) {
        // Has to come before mutilFillKeys: checkSending throws an AbortError when its question is
        // declined, and so nothing is sent. blanksIn passes over the first two columns and over
        // rows with a reason.
        if (sheet) await checkSending(sheet.staff_ids ?? [], blanksIn(sheet))
        return mutilFillKeys({ ...form, template_id, fill_data: sheet && sheet.fill_data })
      },
      button: '发起合同',
      onlyByButton: true,
    })
    // onSent is left out as well when the window closes without a sending.
    if (!sent) return
    toast.success(sent.msg)
    onSent()
  })

/**
 * TemplateChoice is imported only when a template is to be chosen; use then gets the chosen one.
 */
const chooseTemplate = (title: string, use: (template: ContractTemplate) => Promise<unknown>) =>
  showOver(() => import('./TemplateChoice.vue'), { title, use })

/** Saves the documents of contracts as one archive. */
export const saveDocuments = (
  contracts: readonly { contract_no: string; staff_contract_id?: Id }[],
  missing: string,
  name = '电子合同.zip',
) =>
  contracts.length
    ? saveReply(
        () =>
          batchDownloadContract({
            contract_no: contracts.map(({ contract_no }) => contract_no),
            staff_contract_id: contracts.flatMap(({ staff_contract_id }) => staff_contract_id ?? []),
          }),
        name,
      )
    : toast.warning(missing)
