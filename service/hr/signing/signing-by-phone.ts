import { optional, record, string } from 'valibot'
import { refuse, say } from '../../frame.ts'
import { personName } from '../../ground/person-name.ts'
import { checkSignature } from '../../ground/signature.ts'
import type { House } from '../../house.ts'
import { json, must, num, orMade, orText, text } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { type ContractSignTask, Signing, type SigningTasks } from './signing.ts'
import { paperOf } from './signing-paper.ts'
import type { ContractTemplates } from './signing-templates.ts'

/** Employees read, fill in and sign their contracts on the phone, with the link that an SMS brought. */
export function signingByPhone(
  { service, people, sms }: House,
  { templates, signing }: { templates: ContractTemplates; signing: SigningTasks },
) {
  const { store } = signing
  const readerOf = (customer_id: number) => ({ customer_id, staff_id: 0 })

  const where = { company: num, key: text }
  function find({ company, key }: { company: number; key: string }): ContractSignTask {
    const [task] = key ? store.all(readerOf(company), { secret: key }) : []
    if (!task || task.status === Signing.held) refuse('该链接已失效，请联系人事部门')
    return signing.owned(task)
  }
  const templateOf = (task: ContractSignTask) => templates.find(readerOf(task.customer_id), task.template_id)
  const maySign = ({ status }: ContractSignTask) => status === Signing.waiting || status === Signing.filled
  /** What he has to fill in before he can sign, and may correct until then. */
  const asked = (task: ContractSignTask) =>
    maySign(task)
      ? templateOf(task).answers.map((one) => ({ ...one, value: task.values[one.key] || one.value }))
      : []
  const isFilled = (task: ContractSignTask) => task.status === Signing.filled || !asked(task).length
  /** What stands in his part, also before he has sent it. */
  const answers = json(record(string(), string()))
  const withAnswers = (task: ContractSignTask, answers: Record<string, string>): ContractSignTask => {
    const own = asked(task).map(({ key }) => [key, answers[key]?.trim() ?? ''])
    return { ...task, values: { ...task.values, ...(Object.fromEntries(own) as Record<string, string>) } }
  }
  function complete(task: ContractSignTask) {
    const missing = asked(task).find(({ key }) => !task.values[key])
    return missing ? refuse(`请填写${missing.name}`) : task
  }
  /** Why nothing can be done any more. */
  const endOf = ({ status, reason }: ContractSignTask) =>
    status === Signing.failed ? `该合同已不能签署：${reason || '签署失败'}` : ''

  service.open('POST', 'phone/signing/open', { ...where, answers: optional(answers) }, (_, given) => {
    const task = find(given)
    const { customer_id, status, document, is_disable_download, sealed_date } = task
    // He reads what he is about to sign.
    const answered = withAnswers(task, given.answers ?? task.values)
    const paper = signing.read(readerOf(customer_id), templateOf(task), answered)
    return {
      company: paper.company,
      paper,
      asked: asked(task),
      isFilled: isFilled(task),
      maySign: maySign(task),
      isProven: signing.isProven(task),
      /** Where the code goes with which he signs. */
      mobile: task.mobile.replace(/(?<=^\d{3})\d{4}/, '****'),
      ended: endOf(task),
      isSealed: sealed_date !== '',
      /** The signed one, unless the company keeps it; it takes a moment to be made. */
      document: document && !is_disable_download ? `/storage/${document}` : '',
      isComing: status === Signing.sealed && !is_disable_download,
    }
  })
  service.open('POST', 'phone/signing/template', { template: text }, (_, { template }) => {
    for (const { customer_id } of people.companies()) {
      const [found] = template ? templates.store.all(readerOf(customer_id), { template_id: template }) : []
      if (found) return { paper: paperOf(found) }
    }
    return refuse('合同模板不存在或已被删除')
  })

  service.open(
    'POST',
    'phone/signing/fill',
    { ...where, answers, call_number: orText() },
    (_, { answers, ...given }) => {
      const task = find(given)
      if (!asked(task).length) refuse(endOf(task) || '无需填写')
      const { values } = complete(withAnswers(task, answers))
      signing.change(task, { values, status: Signing.filled })
    },
  )
  function toSign(given: { company: number; key: string }) {
    const task = find(given)
    if (!maySign(task)) refuse(endOf(task) || '该合同无需签署')
    return isFilled(task) ? task : refuse('请先填写合同内容')
  }
  // The link alone proves nothing: it may have been passed on.
  service.open('POST', 'phone/signing/prove', where, (_, given) => sms.send(toSign(given).mobile, 'signing'))
  service.open(
    'POST',
    'phone/signing/sign',
    {
      ...where,
      ...{ sign: orMade, real_name: orText(), code: orText(), call_number: orText() },
      answers: optional(answers),
    },
    (_, { sign, real_name, code, answers, ...given }) => {
      const known = toSign(given)
      const task = answers ? complete(withAnswers(known, answers)) : known
      checkSignature(sign)
      if (!signing.isProven(task) && personName(real_name) !== task.real_name)
        refuse(real_name.trim() ? '姓名与合同中的不一致，请核对；如合同有误，请联系人事部门' : '请填写姓名')
      if (!code.trim()) refuse('请填写短信验证码')
      sms.check(task.mobile, 'signing', code)
      signing.sign(task, Buffer.from(sign.slice(sign.indexOf(',') + 1), 'base64'))
      return say('签署成功')
    },
  )

  /** Who has left finds his with the number that is his now: the company's may have gone on to a colleague. */
  function sentTo(mobile: string) {
    const own = people.accountByMobile(mobile)
    const holders = [...people.everybody().filter((one) => one.mobile === mobile), ...(own ? [own] : [])]
    return (task: Pick<ContractSignTask, 'staff_id' | 'mobile'>) => {
      const { staff_status, staff_account_id } = people.staff(task.staff_id)!
      return staff_status === LEFT && holders.length
        ? holders.every((one) => one.staff_account_id === staff_account_id)
        : task.mobile === mobile
    }
  }

  // Nothing leaves this machine: employees find their messages here, with the code that every SMS carries.
  const mobile = must('请输入手机号')
  service.open('POST', 'phone/signing/code', { mobile }, (_, given) => sms.send(given.mobile, 'contract'))
  service.open('POST', 'phone/signing/messages', { mobile, code: text }, (_, given) => {
    sms.check(given.mobile, 'contract', given.code)
    const isHis = sentTo(given.mobile)
    return people.companies().flatMap(({ customer_id, customer_name }) =>
      store
        .all(readerOf(customer_id))
        .filter((task) => task.sent_time && isHis(task))
        .map(({ doc_title, sent_time, secret }) => ({
          from: customer_name,
          text: `${sent_time} 请签署《${doc_title}》：`,
          address: `${service.origin}/signing/?company=${customer_id}&key=${secret}`,
        })),
    )
  })
}
