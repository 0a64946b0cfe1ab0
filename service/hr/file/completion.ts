/*
 * Lets personnel ask an employee to complete his file, and writes what he hands in. An invitation
 * is stored, sent as a notice, and names the wanted contents in free text. `asked` turns these
 * names into parts and fields of the registration form, both for showing the page and again for
 * handing it in. Answers then go three ways: single fields to `employees`, lines of lists to
 * `background`, pictures to `documents`. The state of the invitation is kept in its record and on
 * the card of its notice, and `move` changes both.
 */
import { object, type ObjectEntries, optional, record, string, unknown } from 'valibot'
import { readInput, refuse } from '../../frame.ts'
import { only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import { regions } from '../../ground/regions.ts'
import type { House } from '../../house.ts'
import { json, must, orNum, orText } from '../../input.ts'
import { NoticeType } from '../../notices/kinds.ts'
import { peopleToSignInAs } from '../../people/seed.ts'
import { type Brought, broughtFields, type ToldLists } from '../entry/candidate-fields.ts'
import { employeeFields, schemasOf } from '../employees/employee-fields.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import { asRegistered } from '../employees/id-documents.ts'
import { readAnswers } from '../registration/answers.ts'
import type { RegistrationForm } from '../registration/registration-form.ts'
import type { Background } from './background.ts'
import type { Documents } from './documents.ts'

/**
 * Handing in moves 1 to 2 and confirming moves 2 to 3. An invitation that is still at 1 is left
 * alone by a confirmation.
 */
const State = { asked: 1, handedIn: 2, confirmed: 3 } as const
/** Who he is and how he signs in isn't for a form to change. */
const ACCOUNT = ['real_name', 'mobile']

type Invited = { staff_id: number; customer_id: number }

/** Personnel asks people to complete their files. What they fill in on the page of their file stands in it. */
export function fileCompletion(
  house: House,
  {
    employees,
    background,
    documents,
    form,
  }: { employees: Employees; background: Background; documents: Documents; form: RegistrationForm },
) {
  const { service, people, notices } = house
  const kept = records(house, 'archive_invitations', {
    id: 'complete_archives_id',
    fields: {
      remind_list_cn: must('请选择待完善内容'),
      remind_content: orText(),
      remind_status: orNum(State.asked),
    },
    own: true,
  })

  function invite(me: Invited, invitation: Parameters<typeof kept.add>[1]) {
    const { complete_archives_id: about } = kept.add(me, invitation)
    // The notice carries the number of the invitation as `about`, by which `move` finds its card
    // again.
    const notice = {
      notice_type: NoticeType.archive,
      title: '完善档案提醒',
      content: invitation.remind_content,
    }
    notices.send(me.staff_id, { ...notice, about, card: invitation })
  }
  const waiting = (me: Invited) => kept.all(me).filter(({ remind_status }) => remind_status === State.asked)
  function move(me: Invited, from: number, remind_status: number) {
    for (const { complete_archives_id: id } of kept.all(me).filter((one) => one.remind_status === from)) {
      kept.change(me, { complete_archives_id: id, remind_status })
      notices.change(NoticeType.archive, id, { card: { remind_status } })
    }
  }

  /** Personnel names parts of the file, or single fields. What it calls otherwise can be anything. */
  function asked(me: Invited) {
    // '联系信息、教育经历' gives two names. Either kind of comma separates them as well, and blanks between
    // separators are dropped below.
    const names = waiting(me).flatMap(({ remind_list_cn }) => remind_list_cn.split(/[、，,]/))
    const wanted = names.map((name) => name.trim()).filter(Boolean)
    // First, what may be asked at all: in lists everything but custom fields, elsewhere pictures
    // and fields that an employee record has, without those in ACCOUNT.
    const parts = form.of(me).map((part) => ({
      ...part,
      fields: part.fields.filter(({ f, kind }) =>
        part.list
          ? !f.startsWith('custom_')
          : kind === 'picture' || (f in employeeFields && !ACCOUNT.includes(f)),
      ),
    }))
    // The title of a part brings all its fields. Outside lists a name also brings each field whose
    // label starts with it, so one name can stand for several fields.
    const found = parts.map((part) => ({
      ...part,
      fields: part.fields.filter(
        ({ n }) => wanted.includes(part.title) || (!part.list && wanted.some((one) => n.startsWith(one))),
      ),
    }))
    // If no name fits anything, he is asked for every part that can be asked, and doesn't get an
    // empty page.
    const some = found.some(({ fields }) => fields.length) ? found : parts
    return some.filter(({ fields }) => fields.length)
  }

  service.post('site/archives/asked', {}, (me) => {
    const list = waiting(me)
    if (!list.length) return { list }
    const file = employees.one(me, me.staff_id)
    const employee: Record<string, unknown> = { ...file, id_card_type: asRegistered(file.id_card_type) }
    const papers = documents.of(me, me.staff_id) as Record<string, string>
    const known = background.of(me, me.staff_id)
    return {
      list,
      regions: regions(),
      parts: asked(me).map((part) => ({
        ...part,
        answers: part.list
          ? []
          : Object.fromEntries(part.fields.map(({ f, kind }) => [f, kind === 'picture' ? '' : employee[f]])),
        // What is there already is for him to see, and for personnel to change.
        known: part.list
          ? known[part.list].map((line) => inShort(part.list!, line))
          : part.fields.flatMap(({ f, n, kind }) => (kind === 'picture' && papers[f] ? [n] : [])),
      })),
    }
  })
  const told = json(record(string(), unknown()))
  service.post(
    'site/archives/handIn',
    { answers: told, began: optional(told, {}), call_number: orText() },
    (me, { answers, began }, sent) => {
      const wishes = waiting(me)
      if (!wishes.length) refuse('没有待完善的内容')
      // Worked out anew from the waiting invitations and not taken from the call. It therefore has
      // to come before `move`, after which none are waiting.
      const parts = asked(me)
      // Stored before the answers are read, because reading them needs to know which pictures
      // there are; new ones are laid over those in the file.
      const pictures = documents.keep(sent, me.staff_account_id)
      const { flat, wrote, lines } = readAnswers(parts, answers, {
        began,
        pictures: { ...documents.of(me, me.staff_id), ...pictures },
        today: service.clock.today(),
      })
      const linesOf = (list: Brought) =>
        lines
          .filter((one) => one.list === list)
          .map(({ line }) => readInput(object<ObjectEntries>(broughtFields[list]), { ...line, custom: '' }))
      // Each list gets an entry, an empty one if he wrote nothing there, since `begin` goes
      // through all four without checking that they exist.
      const brought = Object.fromEntries(
        Object.keys(broughtFields).map((list) => [list, linesOf(list as Brought)]),
      )
      // The schema is built from the fields he wrote alone. valibot's `object` drops keys that it
      // doesn't know, so the others don't reach `change` and keep what personnel has put there.
      const fields = only(schemasOf(employeeFields), wrote) as ObjectEntries
      employees.change(me, me.staff_id, readInput(object(fields), flat) as EmployeeChanges)
      background.begin(me, me.staff_id, brought as unknown as ToldLists)
      if (Object.keys(pictures).length) documents.change(me, me.staff_id, pictures)
      employees.log.note(
        me,
        me.staff_id,
        `完善了${wishes.map(({ remind_list_cn }) => remind_list_cn).join('、')}`,
      )
      // This comes last, so that an error in a step before it doesn't mark the invitations as
      // handed in.
      move(me, State.asked, State.handedIn)
    },
  )
  service.control('invite_archives', kept.fields, invite)
  service.control('confirm_archives', {}, (me) => move(me, State.handedIn, State.confirmed))

  service.steps('archive invitations', [
    () => {
      // Each of these invitations is made as if it were three days ago: 3 * 86_400_000
      // milliseconds before now.
      for (const staff of peopleToSignInAs(people))
        service.clock.at(service.clock.now() - 3 * 86_400_000, () =>
          invite(staff, {
            remind_list_cn: '紧急联系人、教育经历',
            remind_content: '请在本月内完成，如有变更请及时更新。',
            remind_status: State.asked,
          }),
        )
    },
  ])
}

/**
 * `inShort` joins these two with a space and leaves out an empty one, so a school without a major
 * shows as its name alone.
 */
const SHORT = {
  staffEducation: ['school', 'major'],
  staffWork: ['work_unit', 'job'],
  staffFamily: ['full_name', 'telephone'],
  staffTraining: ['training_name', 'training_unit'],
} as const
/** A line of his file, as far as he needs to recognise it. */
const inShort = (list: Brought, line: object) =>
  SHORT[list]
    .map((name) => (line as Record<string, unknown>)[name])
    .filter(Boolean)
    .join(' ')
