import type { Id } from '@bridge'
import { reactive, watch } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import { formOf, heldIn } from '@/kit/files/upload.ts'
import { useUnsaved } from '@/kit/unsaved.ts'
import { type ConsentQuery, fetchHrInitiateApprovalForm, queryStaffApprovalHeaderList } from '../api.ts'
import type { ApproverEntry } from '../types.ts'
import { useAnswer } from './answer.ts'
import { approverIds, isAdded, isChosen, isOpenPlace, renewed } from './approvers.ts'

/** What a form is about; everything else in it goes into the question who decides. */
export interface ConsentAbout extends ConsentQuery {
  /** The company wants consent to every such form. */
  required?: boolean
  /** What is still to be chosen before anybody can be asked. */
  missing?: string
  [more: string]: Id | boolean | undefined
}

/**
 * The consent that a form of the personnel department may need: whether it does, who decides, who gets a copy, and what
 * is attached. Without it the form takes effect at once.
 *
 *     const approval = useApprovalBlock(() => ({ type: ApprovalType.salarySetting, staff_id, depart_id }), `salary.${staff_id}`)
 *     const save = useAction(() => approval.send(confirmSalary, salary), { ok: '定薪成功', then: close })
 *
 *     <ApprovalInitiationPanel title="入职定薪审批" :block="approval" />
 *     <el-button :loading="save.busy" @click="save.run()">{{ approval.isOn ? '确认发起审批' : '保存' }}</el-button>
 *
 * While `about` gives nothing, nobody is asked who decides. The `name` is that under which the form itself is kept while
 * it is half written.
 */
export function useApprovalBlock(about: () => ConsentAbout | undefined, name: string) {
  const block = reactive({
    isOn: false,
    isRequired: false,
    icon_path: '',
    approval_describe: '',
    approval_method_describe: '',
    approvers: [] as ApproverEntry[],
    copies: [] as ApproverEntry[],
    /** They stay here until the form is sent. */
    files: [] as StoredFile[],
    /** Who decides is there to be seen; "failed": nobody could say. */
    people: 'loading' as 'loading' | 'ready' | 'failed',
    askAgain: () => people.settled(),
    send,
  })
  watch(
    () => Boolean(about()?.required),
    (required) => {
      block.isRequired = required
      if (required) block.isOn = true
    },
    { immediate: true },
  )
  watch(
    () => block.isOn && about()?.missing,
    (missing) => {
      if (!missing) return
      toast.warning(missing)
      if (!block.isRequired) block.isOn = false
    },
  )
  let isSent = false
  const question = () => {
    const { required: _, missing, ...query } = about() ?? { missing: true }
    return block.isOn && !missing ? (query as ConsentQuery) : undefined
  }
  useAnswer(question, fetchHrInitiateApprovalForm, { take: (header) => Object.assign(block, header) })
  const people = useAnswer(question, queryStaffApprovalHeaderList, {
    /** Whom the person has added stays; the company's own places are filled anew. */
    take({ default_approver = [], default_cc = [] }) {
      block.approvers = renewed(default_approver, block.approvers.filter(isAdded))
      block.copies = renewed(default_cc, block.copies.filter(isAdded))
      block.people = 'ready'
    },
    none: () => (block.people = 'loading'),
    failed: () => (block.people = 'failed'),
  })

  const added = (people: ApproverEntry[]) => people.filter(isAdded)
  const unsaved = useUnsaved(
    `consent.${name}`,
    () =>
      block.isOn && !isSent
        ? ([added(block.approvers), added(block.copies), block.files] as const)
        : undefined,
    {
      asks: () =>
        !isSent &&
        block.isOn &&
        Boolean([...block.approvers, ...block.copies].some(isChosen) || block.files.length),
      outlasts: true,
    },
  )
  const [approvers, copies] = unsaved.begin() ?? []
  if (approvers && copies) Object.assign(block, { isOn: true, approvers, copies })

  /** Sends the form: with consent as a request that brings its files along. */
  async function send<T>(call: (form: object) => Promise<ServiceReply<T>>, record: object) {
    const reply = await call(block.isOn ? await withConsent(record) : { ...record, approval_status: 0 })
    isSent = reply.code === 200
    return reply
  }
  async function withConsent(record: object) {
    const stop = (why = '') => {
      if (why) toast.warning(why)
      throw new DOMException(why, 'AbortError')
    }
    // What the form says may have changed who decides.
    if (!(await people.settled())) stop()
    if (block.approvers.some(isOpenPlace)) stop('您有审批人未选择，请选择!')
    const [approved_by, cc] = [block.approvers, block.copies].map(approverIds)
    return formOf({ ...record, approval_status: 1, approved_by, cc }, { 'file[]': heldIn(block.files) })
  }
  return block
}
export type ApprovalBlock = ReturnType<typeof useApprovalBlock>
