/*
 * Gives personnel a readable view of a candidate's registration and saves corrections to it. Both
 * lookups, by candidate and by staff member, end in present, which is also returned for use
 * elsewhere. Corrections go through one modify route, where a method number picks the change: 1 to
 * 5 save parts of the record, 6 to 9 write a line in a list, 10 to 13 strike one and 14 adds
 * papers. Records are read from the store of candidates, and writes go through candidates.change
 * or candidates.brought.
 */
import { optional, unknown } from 'valibot'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { only } from '../../ground/fields.ts'
import { regionNames } from '../../ground/regions.ts'
import { mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, num, orDate, orMade, orNum, orText } from '../../input.ts'
import { askedFields, furtherEntries, furtherIn } from '../employees/further-fields.ts'
import { type Brought, broughtFields, lineNames, registrationFields } from '../entry/candidate-fields.ts'
import type { Candidate, Candidates } from '../entry/candidates.ts'
import { answersChanged, answersWith, type CustomFields, type FilePart } from './custom-fields.ts'
import { DOCUMENTS, type Documents } from '../file/documents.ts'
import { documentTitle } from '../employees/id-documents.ts'
import { changesByMethod, type FileChange, fileChange } from '../file/file-change.ts'
import { refuseFaults } from '../employees/faults.ts'

/**
 * The order fixes the method numbers: the list at index n is written with 6 + n and struck with 10
 * + n, so staffWork has 7 and 11. Reordering changes what callers reach, and a fifth list would
 * make the two ranges overlap and take over 14.
 */
const LISTS: Brought[] = ['staffEducation', 'staffWork', 'staffFamily', 'staffTraining']

/** What candidates told of themselves: the personnel department reads it, corrects it and adds papers. */
export function registration(
  house: House,
  {
    candidates,
    customFields,
    documents,
  }: { candidates: Candidates; customFields: CustomFields; documents: Documents },
) {
  const { service, people } = house
  const { get, post } = service.for('entry_employee')
  const { store } = candidates
  const { person, card, social, contact, job: further } = registrationFields

  function present(me: Member, candidate: Candidate) {
    // The secret is split off before the rest is spread into the reply, so it does not leave with
    // the record.
    const { secret: _, ...one } = candidates.asSigned(me, candidate)
    const department = people.department(one.depart_id)
    const post = people.posts(me.customer_id).find(({ post_id }) => post_id === one.post_id)
    // Spreads a path of regions over three fixed levels. For [330000, 330100] under 'native' this
    // gives native_province 330000, native_city 330100 and native_district 0; a missing level gets
    // 0 and an empty name.
    const place = (name: string, ids: (string | number)[], names: (string | number)[]) =>
      Object.fromEntries(
        ['province', 'city', 'district'].flatMap((part, at) => [
          [`${name}_${part}`, Number(ids[at] ?? 0)],
          [`${name}_${part}_cn`, names[at] ?? ''],
        ]),
      )
    const part = (fields: object) => only(one, Object.keys(fields))
    // An empty key stays empty, so a paper that was not handed in does not turn into a link to the
    // bare storage folder.
    const address = (key: string) => (key ? `${service.origin}/storage/${key}` : '')
    return {
      ...one,
      avatar: '',
      depart_cn: department?.depart_name ?? '',
      department: { depart_id: one.depart_id, depart_name: department?.depart_name ?? '' },
      post: { post_id: one.post_id, post_name: post?.post_name ?? '' },
      registerStatus: { title: choiceTitle('入职登记状态', one.register_status) },
      id_card_type_name: documentTitle(one.id_card_type),
      ...place('native', one.native_city_ids, one.native_city_cns),
      ...place('census_register', one.city_ids, one.city_cns),
      staffBankCard: part(card),
      staffSocialSecurityAccount: part(social),
      staffAnnex: Object.fromEntries(
        Object.keys(DOCUMENTS).map((name) => [name, address(one.annex?.[name] ?? '')]),
      ),
      sign: address(one.sign),
      ...candidates.broughtAsSigned(me, candidate),
      customConfigField: [...furtherEntries(one, askedFields), ...customFields.all(me)],
    }
  }

  const one = { staff_employee_id: num }
  const info = (me: Member, { staff_employee_id }: { staff_employee_id: number }) =>
    present(me, store.one(me, staff_employee_id))
  get('desktop/hr.StaffEmployee/info', one, info)
  post('desktop/hr.StaffEmployee/info', one, info)
  // A staff member may have no registration at all, and the request is then refused before present
  // would read from nothing.
  get('desktop/hr.Staff/staffRelationInformation', { staff_id: num }, (me, { staff_id }) =>
    present(me, candidates.of(me, staff_id) ?? refuse('该员工没有入职登记')),
  )

  // Each part of the record is saved by itself.
  const custom = optional(orMade)
  const save = candidates.change
  // These numbers must agree with the keys of changes below. A method that is not listed here
  // skips the treatment of custom answers in modify.
  const companyParts: Record<number, FilePart> = {
    1: 'post',
    2: 'base',
    3: 'card',
    4: 'social',
    5: 'contact',
  }
  // id and isNew steer the write and are taken out, so that row holds just the fields of the line.
  // Faults are refused before writing. isNew may come as a boolean or as the text 'true', and a
  // new line is written with id 0 whatever id was sent.
  const line = (part: Brought): FileChange =>
    fileChange(
      { id: orNum(), isNew: optional(unknown()), ...broughtFields[part], ...lineNames[part] },
      (me, staff_employee_id, { id, isNew, ...row }) => {
        refuseFaults(row, service.clock.today())
        const isNewLine = isNew === true || isNew === 'true'
        candidates.brought.write(me, store.one(me, staff_employee_id), part, row, isNewLine ? 0 : id)
      },
    )
  // A line is found by its id within the candidate's record, so one change serves the four
  // striking methods.
  const strike = fileChange({ id: num }, (me, staff_employee_id, { id }) =>
    candidates.brought.strike(me, store.one(me, staff_employee_id), id),
  )
  const changes: Record<number, FileChange> = {
    1: fileChange(
      {
        ...further,
        depart_id: orNum(),
        post_id: orNum(),
        expect_entry_date: orDate,
        employee_remark: orText(),
        custom,
      },
      (me, staff_employee_id, job) => {
        // Both refusals come before the save, so a missing date or a running approval leaves the
        // record as it was.
        if (!job.expect_entry_date) refuse('请选择预计入职日期')
        if (candidates.isLocked(store.one(me, staff_employee_id))) refuse('入职审批正在进行中，暂不能修改')
        save(me, staff_employee_id, job)
      },
    ),
    2: fileChange(
      {
        ...person,
        real_name: mustName('请填写姓名'),
        sex: orNum(),
        native_city_ids: ids,
        city_ids: ids,
        custom,
      },
      (me, staff_employee_id, given) =>
        save(me, staff_employee_id, {
          ...given,
          native_city_cns: regionNames(given.native_city_ids),
          city_cns: regionNames(given.city_ids),
        }),
    ),
    3: fileChange({ ...card, custom }, save),
    4: fileChange({ ...social, custom }, save),
    5: fileChange(
      { ...contact, mobile: mobileNumber('请填写手机号码'), mailbox: orText(), custom },
      (me, staff_employee_id, given) => {
        // Has to come before the save, or a refused number would already be stored.
        candidates.checkMobile(me, staff_employee_id, given.mobile)
        save(me, staff_employee_id, given)
      },
    ),
    14: fileChange({}, (me, staff_employee_id, _, sent) => {
      // Papers kept earlier are spread first and the new ones over them: the same name is
      // replaced, the others stay.
      const { annex } = store.one(me, staff_employee_id)
      save(me, staff_employee_id, { annex: { ...annex, ...documents.keep(sent, me.staff_account_id) } })
    }),
    ...Object.fromEntries(LISTS.flatMap((part, at) => [[6 + at, line(part)], [10 + at, strike]])), // prettier-ignore
  }
  const { fields, run } = changesByMethod(changes)
  post('desktop/hr.StaffEmployee/modify', { ...fields, ...one, custom }, (me, given, sent) => {
    const one = store.one(me, given.staff_employee_id)
    const part = companyParts[given.method]
    if (part && typeof given.custom === 'string') {
      // The answers are worked into given before run reads it. Those to further fields become
      // ordinary fields, and the company's own questions of this part are merged into the stored
      // custom text, so that the answers of other parts are not lost.
      const answers = answersChanged(given.custom, given.began)
      Object.assign(given, furtherIn(answers, part))
      given.custom = answersWith(one.custom, customFields.ofPart(answers, part))
    }
    run(me, given.staff_employee_id, given, sent, candidates.asSigned(me, one))
    return say('保存成功')
  })

  return { present }
}
