import { randomBytes } from 'node:crypto'
import { object, optional, record, string, unknown } from 'valibot'
import { type Member, readInput, refuse, say } from '../../frame.ts'
import { only } from '../../ground/fields.ts'
import { personName } from '../../ground/person-name.ts'
import { regionNames, regions } from '../../ground/regions.ts'
import { mobileNumber, mustName, writtenMobile } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { json, must, num, orDate, orNum, orText, text } from '../../input.ts'
import { registrationFields, RegistrationState } from '../entry/candidate-fields.ts'
import type { Candidate, Candidates } from '../entry/candidates.ts'
import { answersWith, type CustomFields, ownAnswers } from './custom-fields.ts'
import type { Documents } from '../file/documents.ts'
import { documentNumber } from '../employees/id-documents.ts'
import { type Answers, faultsFilledIn, readAnswers } from './answers.ts'
import type { RegistrationForm } from './registration-form.ts'
import type { PersonnelSettings } from '../settings.ts'

const { person, card, social, contact, job } = registrationFields
const personFields = object({
  ...{ ...person, ...card, ...social, ...contact, ...job },
  real_name: mustName('请填写姓名'),
  mobile: mobileNumber('请填写手机号码'),
  sex: orNum(),
  mailbox: orText(),
  expect_entry_date: orDate,
  employee_remark: orText(),
  social_risk_info: orText(),
})

/**
 * People register on their phones before they are employees: with the address that their invitation holds, or with that
 * of the poster in the entrance, which belongs to a department and lets anybody in who stands there.
 */
export function registrationByPhone(
  house: House,
  {
    candidates,
    customFields,
    documents,
    form,
    settings,
  }: {
    candidates: Candidates
    customFields: CustomFields
    documents: Documents
    form: RegistrationForm
    settings: PersonnelSettings
  },
) {
  const { service, people, options, files, sms, notices } = house
  const { get } = service.for('entry_employee')
  const { store } = candidates

  const address = (query: Record<string, string | number>) =>
    `${service.origin}/entry/?${new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]))}`

  /** Stands in the addresses of a company's posters; whoever doesn't know it registers nobody there. */
  function posterCode(customer_id: number) {
    const known = settings.get(customer_id, 'poster code', '')
    const code = known || randomBytes(9).toString('base64url')
    if (!known) settings.set(customer_id, 'poster code', code)
    return code
  }
  // Whoever chooses a department asks for these.
  service.get('desktop/hr.StaffEmployee/getDepartmentList', {}, (me) => ({
    department_list: options.dropDown(me, 'depart_list').depart_list,
  }))
  get('desktop/hr.StaffEmployee/getQrcodeUrl', { qr_depart_id: num }, (me, { qr_depart_id: depart_id }) => {
    const department = people.department(depart_id)
    if (department?.customer_id !== me.customer_id) refuse('部门不存在')
    const { customer_id } = me
    return {
      url: address({ company: customer_id, depart: depart_id, code: posterCode(customer_id) }),
      rules: { alipay_auth: 1, shujubao_auth: 1 },
      depart_name: department.depart_name,
    }
  })

  const where = { company: num, key: orText(), depart: orNum(), code: orText() }
  interface Where {
    company: number
    key: string
    depart: number
    code: string
  }
  /** The candidate whose address it is; nobody yet where it is that of a poster. */
  function find({ company: customer_id, key, depart, code }: Where) {
    const me = { customer_id, staff_id: 0 }
    const one = key ? store.all(me, { secret: key })[0] : undefined
    const isPoster =
      !key && people.department(depart)?.customer_id === customer_id && code === posterCode(customer_id)
    if ((!one && !isPoster) || one?.state === 'given up') refuse('该链接已失效，请联系人事部门')
    if (one?.register_status === RegistrationState.confirmed)
      refuse('您的入职登记已确认，如需修改请联系人事部门')
    return { me, one, depart_id: one?.depart_id ?? depart }
  }

  service.open('POST', 'phone/entry.Registration/open', where, (_, given) => {
    const { me, one, depart_id } = find(given)
    return {
      company: people.company(me.customer_id)!.customer_name,
      department: people.department(depart_id)?.depart_name ?? '',
      parts: form.of(me, Boolean(one)),
      answers: one ? answersOf(me, one) : {},
      regions: regions(),
    }
  })

  /** What is known of him already, by the parts of the form. */
  function answersOf(me: Reader, one: Candidate) {
    const person = candidates.asKnown(me, one)
    const brought = candidates.brought.present(me, one)
    return Object.fromEntries(
      form.of(me).map(({ part, list, fields }) => {
        const answersIn = (answers: Answers, custom: string) =>
          only({ ...answers, ...ownAnswers(custom) }, ['id', ...fields.map(({ f }) => f)])
        return [
          part,
          list
            ? brought[list].map((line) => answersIn(line, line.custom))
            : answersIn({ ...person, ...one.annex }, person.custom),
        ]
      }),
    )
  }
  /** His answers to the company's own fields of some parts, as files keep them. */
  const customOf = (me: Reader, answers: Answers) =>
    JSON.stringify(
      customFields.all(me).flatMap((field) => {
        const v = answers[`custom_${field.k}`]
        return v === undefined ? [] : { ...field, v }
      }),
    )

  function read(
    me: Reader,
    one: Candidate | undefined,
    { answers, ...given }: { answers: Answers; began: Answers; pictures: Record<string, string> },
  ) {
    const parts = form.of(me, Boolean(one))
    const { lines, ...told } = readAnswers(parts, answers, { ...given, today: service.clock.today() })
    const kept = (line: Answers) => ({ ...line, custom: customOf(me, line) })
    return {
      ...told,
      lines: lines.map((one) => ({ ...one, line: kept(one.line), before: kept(one.before) })),
    }
  }

  /** At a poster anybody can say who he is: he is the one who is expected if he knows what is known of him. */
  function expected(me: Reader, { real_name, mobile, id_card }: Answers) {
    const one = candidates.awaited(me, writtenMobile(String(mobile)))
    if (!one || one.real_name !== personName(String(real_name))) return undefined
    const { id_card: known } = candidates.asKnown(me, one)
    return !known || documentNumber(known) === documentNumber(String(id_card)) ? one : undefined
  }

  /** Who asks hears of nobody else's affairs; personnel hears once a day what speaks against him. */
  function turnAway({ customer_id }: Reader, { real_name, mobile }: Candidate, why: string) {
    const today = service.clock.today()
    if (turnedAway.get(`${customer_id} ${mobile}`) !== today)
      for (const { staff_id, opened } of people.colleagues(customer_id))
        if (opened && people.may(staff_id, 'entry_employee'))
          notices.notDone(staff_id, `${real_name.slice(0, 20)}（${mobile}）未能提交入职登记`, why)
    turnedAway.set(`${customer_id} ${mobile}`, today)
    return say('请联系人事部门', null, 422)
  }
  const turnedAway = new Map<string, string>()

  /** What can't be right in a part of the form, while he fills it in. */
  const told = json(record(string(), unknown()))
  service.open('POST', 'phone/entry.Registration/check', { told }, (_, given) =>
    faultsFilledIn(given.told, service.clock.today()),
  )
  service.open(
    'POST',
    'phone/entry.Registration/send',
    { ...where, voucher: orNum(), answers: told, began: optional(told, {}), call_number: orText() },
    (_, { answers, began, voucher, ...given }, sent) => {
      const { me, one: invited, depart_id } = find(given)
      const pictures = documents.keep(sent, 0)
      const all = { ...invited?.annex, ...pictures }
      const { flat, wrote, lines, shown } = read(me, invited, { answers, began, pictures: all })
      const signature = sent.find(({ field }) => field === 'sign') ?? refuse('请签名', 422, { field: 'sign' })
      const one = invited ?? expected(me, flat)
      const stood = Object.assign({}, ...Object.values(began)) as object
      // What he hasn't touched stays as it is by now. The form of a poster begins empty, so it takes nothing back.
      const isTold = (name: string) => wrote.includes(name) || (invited && !(name in stood))
      const filled = Object.fromEntries(Object.entries(flat).filter(([name]) => isTold(name)))
      const known = one && candidates.asKnown(me, one)
      const person = readInput(personFields, { ...known, ...filled })
      const candidate = { ...one, ...person } as Candidate
      const why = one?.state !== 'hired' && candidates.objection(me, candidate, one?.staff_employee_id)
      if (why) return turnAway(me, candidate, why)
      candidates.register(
        me,
        one,
        { lines, shown: invited && shown, wrote: [...wrote, ...(voucher ? ['is_auth'] : [])] },
        {
          ...person,
          native_city_cns: regionNames(person.native_city_ids.map(Number)),
          city_cns: regionNames(person.city_ids.map(Number)),
          depart_id: one?.depart_id || depart_id,
          custom: answersWith(known?.custom ?? '', customOf(me, filled)),
          annex: { ...one?.annex, ...pictures },
          sign: files.keep('documents', signature, 0).path,
          sign_date: service.clock.today(),
          // Whoever plays the phone also plays those who vouch for people.
          ...(voucher && { is_auth: 1, auth_type: voucher }),
        },
      )
      return say('提交成功')
    },
  )

  // Nothing leaves this machine: who was invited finds his messages here, with the code that every SMS carries.
  const mobile = must('请输入手机号')
  service.open('POST', 'phone/entry.Registration/code', { mobile }, (_, given) =>
    sms.send(given.mobile, 'entry'),
  )
  service.open('POST', 'phone/entry.Registration/messages', { mobile, code: text }, (_, given) => {
    sms.check(given.mobile, 'entry', given.code)
    return people.companies().flatMap(({ customer_id, customer_name }) =>
      store
        .all({ customer_id, staff_id: 0 })
        .filter((one) => one.is_register && one.state !== 'given up')
        .filter((one) => candidates.mobileOf({ customer_id, staff_id: 0 }, one) === given.mobile)
        .map((one) => ({
          from: customer_name,
          text: '欢迎加入！请填写入职登记：',
          address: address({ company: customer_id, key: one.secret }),
        })),
    )
  })
}
type Reader = Pick<Member, 'staff_id' | 'customer_id'>
