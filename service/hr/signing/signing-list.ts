/*
 * Registers the endpoints with which personnel searches, exports, views, urges, restarts, seals,
 * deletes and downloads contracts in signing. `tasksLike` narrows the tasks and `rowsOf` turns
 * them into rows, for the list and the sheet alike. The other endpoints first find their tasks by
 * id or contract number and then leave the change of state to `signing`. A download joins the
 * annexes of contract records with fresh prints of tasks that have no record yet.
 */
import { array, type InferOutput, type ObjectSchema } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { packFiles } from '../../ground/archives.ts'
import { paged } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import { writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { ids, must, orDate, orNum, orText, text } from '../../input.ts'
import type { Contracts } from '../contracts/contracts.ts'
import { documentNumber } from '../employees/id-documents.ts'
import type { Employees } from '../employees/employees.ts'
import { type ContractSignTask, Signing, type SigningTasks } from './signing.ts'
import type { ContractTemplates } from './signing-templates.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * The keys are the values of a task's `status`. They also go to clients as the choices for
 * `sign_status`, and as integer keys they are listed in ascending order.
 */
const STATES: Record<number, string> = {
  0: '未发送短信通知',
  1: '乙方未签署',
  2: '乙方已签署',
  3: '甲方已签署',
  4: '签署完成',
  5: '乙方签署失败',
  6: '甲方签署失败',
  7: '合同归档失败',
  8: '乙方填写成功',
}

/** Personnel follows contracts that are being signed. */
export function signingList(
  house: House,
  {
    employees,
    contracts,
    templates,
    signing,
  }: { employees: Employees; contracts: Contracts; templates: ContractTemplates; signing: SigningTasks },
) {
  const { service, people, options, files } = house
  const { store } = signing
  const { get, post } = service.for('contract_manage')
  const base = 'desktop/esign.ContractTemplate'

  /** Whether what he proved himself as is what the company knows. Who has signed did so as who stands in the paper. */
  const isSame = (
    { signed_date }: Pick<ContractSignTask, 'signed_date'>,
    proven: string | undefined,
    known: string,
  ) => (signed_date ? 1 : proven === undefined ? 0 : proven === known ? 1 : 2)

  /** The templates in which employees fill in a part of their own. */
  const asking = (me: Reader) =>
    new Set(templates.store.all(me).flatMap((one) => (one.answers.length ? one.template_id : [])))
  /** There is nothing to see before he has done so. */
  const isReadable = (
    { template_id, status }: Pick<ContractSignTask, 'template_id' | 'status'>,
    asks: ReadonlySet<string>,
  ) => !asks.has(template_id) || !(status === Signing.held || status === Signing.waiting)

  // Identities are gathered into a map first, so each row finds its own by `staff_id` without
  // another search through the list.
  function rowsOf(me: Reader, tasks: ReturnType<typeof store.all>) {
    const proven = new Map(signing.identities.all(me).map((one) => [one.staff_id, one]))
    const asks = asking(me)
    // The answers, the signature and the paper are taken out so that they do not travel with every
    // row; `secret` goes out only as part of the link.
    return tasks.map(({ secret, values: _, sign: __, sent_time: ___, paper: ____, ...task }) => {
      const { staff_id, status, template_id } = task
      const link = `${service.origin}/signing/?company=${me.customer_id}&key=${secret}`
      // The keys after `...task` add to it or replace its values, as `status` does by becoming
      // text. `name_same` is 1 once signed; before that it is 0 without a proven identity, 1 if
      // the names agree and 2 if they differ. Where the template asks the employee for something,
      // `sign_url` holds two links parted by a comma, the one for filling in first.
      return {
        ...task,
        id_card: employees.files.all(me, { staff_id })[0]?.id_card ?? '',
        name_same: isSame(task, proven.get(staff_id)?.real_name, task.real_name),
        mobile_same: isSame(task, proven.get(staff_id)?.mobile, task.mobile),
        admin_name: people.staff(task.admin_user_id)?.real_name ?? '',
        status: String(status),
        sign_time_start: task.create_time,
        sign_url: asks.has(template_id) ? `${link}&fill=1,${link}` : link,
        can_view: isReadable(task, asks) ? '1' : '0',
        send_url_again: status === Signing.waiting || status === Signing.filled ? '0' : '1',
      }
    })
  }

  const query = {
    ...store.query,
    doc_title: orText(),
    real_name: orText(),
    mobile: orText(),
    id_card: orText(),
    sign_status: orText(),
    sign_date_start: orDate,
    sign_date_end: orDate,
  }
  type Query = InferOutput<ObjectSchema<typeof query, undefined>>
  // Filters in two passes: the store handles contract company, template, department and signing
  // date, and the rest is compared here, after `asItStands`, so that `sign_status` is held against
  // the status which that returns. The sign status `0` is a real choice; only an empty one means
  // all.
  function tasksLike(me: Reader, wanted: Query) {
    const { doc_title, mobile, id_card, sign_status } = wanted
    const name = personName(wanted.real_name).toLowerCase()
    const { customer_contract_company_id, template_id, depart_id } = wanted
    const number = documentNumber(id_card)
    // Without a number this stays falsy and filters nothing. With a number that nobody has it is
    // an empty list, which is truthy, so no task matches.
    const holder = number && employees.files.all(me, { id_card: number })
    return store
      .all(me, {
        ...{ customer_contract_company_id, template_id, depart_id },
        signed_date: { from: wanted.sign_date_start, to: wanted.sign_date_end },
      })
      .map(signing.asItStands)
      .filter(
        (task) =>
          (sign_status === '' || task.status === Number(sign_status)) &&
          task.doc_title.includes(doc_title.trim()) &&
          task.real_name.toLowerCase().includes(name) &&
          task.mobile.includes(mobile.trim()) &&
          (!holder || holder.some(({ staff_id }) => staff_id === task.staff_id)),
      )
  }
  const list = post(`${base}/dealSignList`, query, (me, wanted) => {
    // Paging comes before `rowsOf`, so employees are looked up only for the rows on this page.
    const { data, ...page } = paged(tasksLike(me, wanted), wanted)
    return {
      info: { ...page, data: rowsOf(me, data) },
      ...options.dropDown(me, 'depart_list', 'contract_company_list'),
      contract_template_list: templates.store
        .all(me)
        .map(({ template_id, template_name }) => ({ template_id, template_name })),
      sign_status_list: Object.entries(STATES).map(([value, name]) => ({ id: Number(value), name, value })),
      /** Here everybody who may send contracts also checks them before the seal. */
      can_customer_mark: '1',
    }
  })
  type Row = ReturnType<typeof rowsOf>[number]
  // `rowsOf` has made `status` text, so it is turned back into a number to find its words.
  const columns = [
    { title: '合同编号', value: (row: Row) => row.contract_no, width: 26 },
    { title: '合同标题', value: (row: Row) => row.doc_title, width: 24 },
    { title: '参与人', value: (row: Row) => row.real_name },
    { title: '联系电话', value: (row: Row) => row.mobile, width: 16 },
    { title: '证件号', value: (row: Row) => row.id_card, width: 22 },
    { title: '签署客服', value: (row: Row) => row.admin_name },
    { title: '部门', value: (row: Row) => row.depart_name, width: 18 },
    { title: '当前状态', value: (row: Row) => STATES[Number(row.status)], width: 18 },
    { title: '发起时间', value: (row: Row) => row.sign_time_start, width: 20 },
    { title: '签署截止时间', value: (row: Row) => row.sign_time_end, width: 20 },
  ]
  // The same path and query as the list, but by GET: it gives a sheet of all matches and not just
  // one page.
  get(`${base}/dealSignList`, query, (me, wanted) => {
    const rows = rowsOf(me, tasksLike(me, wanted))
    return files.made(me, () => writeSheet('待处理电子合同', columns, rows))
  })

  // If several tasks had the number, the first would be taken; if none has it, the request is
  // refused.
  const numbered = (me: Reader, contract_no: string) =>
    signing.owned(store.all(me, { contract_no })[0] ?? refuse('记录不存在或已被删除'))
  post(`${base}/viewContract`, { contract_no: must('请选择合同') }, (me, { contract_no }) => {
    const task = numbered(me, contract_no)
    // A finished document is linked as it is stored; without one, the paper is printed from the
    // template and the task as they are now.
    if (task.document) return { url: `${service.origin}/storage/${task.document}` }
    return files.made(me, () => signing.print(me, templates.find(me, task.template_id), task))
  })

  const chosen = (me: Reader, those: number[]): ContractSignTask[] => {
    if (!those.length) refuse('请先选择合同记录')
    // All tasks are looked up before the action gets any of them, so a lookup that fails stops the
    // request before it has changed something.
    return those.map((id) => signing.one(me, id))
  }
  const each = { contract_sign_id: ids }
  // Both names do the same: they urge the chosen tasks.
  for (const name of ['sendUrl', 'sendSignUrlAgain'])
    post(`${base}/${name}`, each, (me, { contract_sign_id }) => signing.urge(chosen(me, contract_sign_id)))
  post(`${base}/reSign`, each, (me, { contract_sign_id }) => signing.startAgain(chosen(me, contract_sign_id)))
  const numbers = { contract_no: array(text) }
  post(`${base}/initiatorGoSign`, numbers, (me, { contract_no }) =>
    signing.seal(contract_no.map((one) => numbered(me, one))),
  )
  post(`${base}/deleteContractSign`, { ...each, staff_id: orNum() }, (me, { contract_sign_id, staff_id }) => {
    // With a `staff_id`, only that person's proven identity is cleared and the contracts stay,
    // even if some were sent along. Without one, `chosen` refuses an empty selection.
    if (staff_id) signing.identities.clear(me, { staff_id })
    else signing.dropAll(me, chosen(me, contract_sign_id))
  })

  /** Somebody else's may have the same number on paper. */
  function signedAs(me: Reader, contract_no: string) {
    // If a task has this number, records are sought by the task's own id; only without a task does
    // the number itself decide.
    const [task] = store.all(me, { contract_no })
    return contracts.store.all(me, task ? { contract_sign_id: task.contract_sign_id } : { contract_no })
  }
  const records = { ...numbers, staff_contract_id: ids }
  post(`${base}/batchDownloadContract`, records, (me, { contract_no, staff_contract_id }) => {
    // Record ids take precedence over contract numbers, and ids that are not found are skipped
    // without a word.
    const wanted = staff_contract_id.length
      ? staff_contract_id.flatMap((id) => contracts.store.find(me, id) ?? [])
      : contract_no.flatMap((one) => (one ? signedAs(me, one) : []))
    const papers = wanted.flatMap(({ real_name, contract_no: number, contract_annex }) =>
      contract_annex!.map((key) => ({ name: `${real_name}/${number}`, key })),
    )
    // Those that wait for a signature come as they can be read now.
    const asks = asking(me)
    // Only numbers without a record among `wanted` are printed. If A has a record and B is still
    // being signed, A brings its annexes and B a draft, unless the employee must first fill in his
    // part of B.
    const drafts = contract_no
      .filter((one) => one && !wanted.some((done) => done.contract_no === one))
      .flatMap((one) => store.all(me, { contract_no: one }))
      .filter((task) => isReadable(task, asks))
    if (!papers.length && !drafts.length) refuse('所选合同还没有可下载的文件')
    return files.made(me, async () => {
      for (const task of drafts) {
        const paper = await signing.print(me, templates.find(me, task.template_id), task)
        // `packFiles` is given keys rather than contents, so each print is first kept under
        // `exports` and its path joins the keys of the annexes.
        const { path: key } = files.keep('exports', paper, me.staff_account_id)
        papers.push({ name: `${task.real_name}/${task.contract_no}`, key })
      }
      return packFiles(files, '电子合同', papers)
    })
  })

  return { list }
}
