/*
 * Keeps the contract templates of each company and gives out what is needed to make a contract
 * from one. Opening it registers the store with its setup steps and two endpoints, one listing
 * templates and one preparing the form for a single contract. Callers get a template through find,
 * have its blanks filled by fillIn and, once a contract has gone out, pass what was typed to
 * remember, which may change the template's defaults. Contract numbers come from one counter
 * shared by all who use the same opened instance.
 */
import { randomBytes, randomInt } from 'node:crypto'
import { array, type InferOutput, object, string } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { paged, paging } from '../../ground/pages.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orDate, orNum, orText, text } from '../../input.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'
import type { Salaries } from '../pay/salaries.ts'
import { openBlanks } from './signing-blanks.ts'
import { firstTemplates } from './signing-first-templates.ts'

/**
 * Who asks, reduced to what is used here, so that find and fillIn also work without a full member.
 */
type Reader = Pick<Member, 'staff_id' | 'customer_id'>

const blank = object({ key: string(), name: string(), value: string() })
const blanks = array(blank)
type Blank = InferOutput<typeof blank>
const COMPANY_ADDRESS = 'company_address'

/** What a company's contracts are made from: clauses with blanks that are filled in for each employee. */
export function openContractTemplates(
  house: House,
  { employees, known, salaries }: { employees: Employees; known: PeopleKnown; salaries: Salaries },
) {
  const { service, people, options } = house
  const knownOf = openBlanks(employees, known, salaries)

  const store = records(house, 'contract_templates', {
    id: 'contract_template_id',
    fields: {
      /** Whoever knows it may read the text. */
      template_id: text,
      template_name: must('请输入合同名称'),
      customer_contract_company_id: num,
      contract_type: num,
      content: text,
      keys: blanks,
      answers: blanks,
      initiator_auto_sign: orNum(),
      admin_user_id: num,
    },
    by: ['template_id', 'customer_contract_company_id'],
  })
  service.steps('contract templates', [
    () => {
      for (const { customer_id } of people.companies()) {
        const [company] = options.contractCompanies.all({ customer_id, staff_id: 0 })
        const admin = people.colleagues(customer_id).find(({ staff_id }) => people.may(staff_id, 'hr_open'))
        // The templates need a contract company to belong to and a colleague with hr_open to stand
        // as their creator; a customer who lacks either gets none in this step. Nine random bytes
        // make a template_id of 12 characters that fit into a link unescaped.
        if (!company || !admin) continue
        const { customer_contract_company_id } = company
        for (const template of firstTemplates)
          store.add(admin, {
            ...template,
            template_id: randomBytes(9).toString('base64url'),
            customer_contract_company_id,
            admin_user_id: admin.staff_id,
          })
      }
    },
    // Nobody could tell whose address was asked for.
    `UPDATE contract_templates SET data = replace(replace(data,
       '"company_address","name":"送达地址"', '"company_address","name":"甲方送达地址（公司）"'),
       '"address","name":"送达地址"', '"address","name":"乙方送达地址（员工）"')`,
  ])

  // refuse throws, so callers always have a template in hand and needn't check for undefined.
  const find = (me: Reader, template_id: string) =>
    (template_id && store.all(me, { template_id })[0]) || refuse('合同模板不存在或已被删除')

  /** What stands in the blanks of somebody's contract: what was typed, what his file knows, or what usually does. */
  function fillIn(
    me: Reader,
    keys: readonly Blank[],
    { staff_id, day, typed = {} }: { staff_id: number; day?: string; typed?: Record<string, string> },
  ) {
    const known = knownOf(me, staff_id, day || undefined)
    // An empty string yields to the next source, hence ||. With 9000 typed the pay is 9000; with
    // nothing typed it is what the file knows, and if that is empty too, the template's own value.
    // The order of the blanks is kept, on which the rows of exported sheets rely.
    return keys.map((one) => ({ ...one, value: typed[one.key] || known[one.key] || one.value }))
  }
  /** The company's own address is the same the next time, but no file has it. */
  function remember(
    me: Reader,
    { contract_template_id, keys }: KnownTemplate,
    typed: Record<string, string>,
  ) {
    const address = typed[COMPANY_ADDRESS]?.trim()
    // Nothing is written for an empty address, one that already stands there, or a template
    // without this blank.
    if (!address || !keys.some(({ key, value }) => key === COMPANY_ADDRESS && value !== address)) return
    // The blanks are stored as one list, so the others have to be carried along unchanged.
    const now = keys.map((one) => (one.key === COMPANY_ADDRESS ? { ...one, value: address } : one))
    store.change(me, { contract_template_id, keys: now })
  }

  /** By the second, and counted on: many go out together, and each form has one before it is sent. */
  let count = randomInt(10_000)
  // The digits of the time stamp, then four of the counter: 7 becomes 0007, and after 9999 comes
  // 0000. Within one second a number would repeat only after 10,000 of them. The counter starts at
  // random, so after a restart it doesn't begin again at the same place.
  const newNumber = () =>
    `HT${service.clock.stamp().replace(/\D/g, '')}${String(++count % 10_000).padStart(4, '0')}`

  const { get } = service.for('contract_manage')
  const list = get(
    'desktop/esign.ContractTemplate/getList',
    { ...paging, customer_contract_company_id: orNum(), template_name: orText() },
    (me, { customer_contract_company_id, template_name, ...where }) => {
      const { contract_company_list } = options.dropDown(me, 'contract_company_list')
      const companies = new Map(
        contract_company_list.map((one) => [one.customer_contract_company_id, one.company_name]),
      )
      // A company of 0 means that none was chosen and becomes undefined, so it isn't searched for;
      // an empty name is part of every name and leaves all in.
      const rows = store
        .all(me, { customer_contract_company_id: customer_contract_company_id || undefined })
        .filter((one) => one.template_name.includes(template_name.trim()))
        .map(({ content: _, keys: __, answers: ___, ...template }) => ({
          ...template,
          customer_contract_company_name: companies.get(template.customer_contract_company_id) ?? '',
          contract_type_name: choiceTitle('合同类型', template.contract_type),
          real_name: people.staff(template.admin_user_id)?.real_name ?? '',
          local_file: `${service.origin}/signing/?template=${template.template_id}`,
        }))
      return { contract_company_list, info: paged(rows, where) }
    },
  )
  const asked = { template_id: text, staff_id: orNum(), contract_start_time: orDate }
  const toFill = get(
    'desktop/esign.ContractTemplate/getFillKeys',
    asked,
    (me, { template_id, staff_id, contract_start_time: day }) => {
      const { template_name, keys, answers, initiator_auto_sign } = find(me, template_id)
      // Either kind of blank is enough: keys are filled in by the company, answers by the employee
      // before he signs.
      if (!keys.length && !answers.length) refuse('当前合同未设置控件，请前往B端设置否则无法使用。')
      // Each request uses up a contract number, whether or not the form is sent. Without an
      // employee the blanks come with the template's own values; with one, his file is consulted
      // as of the contract's first day.
      return {
        contract_no: newNumber(),
        doc_title: template_name,
        initiator_auto_sign: String(initiator_auto_sign),
        /** 1 he only signs, 2 he fills in his part first. */
        participants_in_type: answers.length ? 2 : 1,
        keys: staff_id ? fillIn(me, keys, { staff_id, day }) : keys,
      }
    },
  )

  return { store, find, newNumber, fillIn, remember, list, toFill }
}
export type ContractTemplates = ReturnType<typeof openContractTemplates>
/** A template with its clauses and blanks. */
export type KnownTemplate = ReturnType<ContractTemplates['find']>
