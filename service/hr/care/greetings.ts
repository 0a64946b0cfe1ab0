import { randomBytes } from 'node:crypto'
import { array, string } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orNum, orText, text } from '../../input.ts'
import { NoticeType } from '../../notices/kinds.ts'
import { LEFT } from '../../people/directory.ts'
import { peopleToSignInAs } from '../../people/seed.ts'
import { templatesAtFirst } from './greeting-templates.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** These numbers are on the wire. */
export const Care = { birthday: 1, anniversary: 2 } as const
export const SendType = { page: 1, sms: 2 } as const
export const Release = { now: 1, later: 2 } as const
export const Status = { waiting: 1, sent: 2 } as const

const GONE = '祝福不存在或已被删除'
const BANNERS: Record<number, string> = { 1: 'birthday.png', 2: 'anniversary.png' }

/** What a greeting says and how it looks. */
const look = {
  template_name: text,
  words: array(string()),
  /** Its picture, and how far down on it the words begin. None for an SMS. */
  picture: orText(),
  top: orText(),
}

/**
 * What a company greets its people with, on their birthday and on the day on which they joined: templates, and the
 * greetings made from them. Each arrives as a notice with a page of its own, or as an SMS.
 */
export function openGreetings(house: House) {
  const { service, people, notices, jobs } = house
  const { clock } = service
  const pictureOf = (name: string) => name && `${service.origin}/pictures/${name}`

  const templates = records(house, 'greeting_templates', {
    id: 'template_id',
    fields: { care_type: num, send_type: num, ...look },
    by: ['care_type', 'send_type'],
    order: 'create_time',
    show: ({ words, picture }) => ({
      content: words.join(''),
      template_img: pictureOf(picture),
      h5_content: words.map((line) => `<p>${line}</p>`).join(''),
    }),
  })
  const greetings = records(house, 'greetings', {
    id: 'greeting_id',
    fields: {
      staff_id: num,
      care_type: num,
      years: orNum(),
      /** Whoever has the code may read the greeting, like a card in an envelope. */
      code: text,
      send_type: orNum(SendType.page),
      release_type: orNum(Release.now),
      release_status: orNum(Status.sent),
      /** When it was sent, or will be, and who wanted it. */
      release_time: orText(),
      planned_by: orNum(),
      ...look,
    },
    by: ['staff_id', 'code', 'care_type', 'send_type', 'release_status', 'release_time'],
    order: 'release_time DESC',
    employees: true,
  })
  type Template = Pick<ReturnType<typeof templates.one>, 'care_type' | 'send_type' | keyof typeof look>

  function release({ greeting_id, customer_id }: { greeting_id: number; customer_id: number }) {
    const me = { customer_id, staff_id: 0 }
    const { staff_id, care_type, send_type, years, words, employee_status } = greetings.one(me, greeting_id)
    if (employee_status === LEFT) return
    greetings.change(me, { greeting_id, release_status: Status.sent, release_time: clock.stamp() })
    // No SMS leaves this machine.
    if (send_type === SendType.sms) return
    notices.send(staff_id, {
      notice_type: NoticeType.care,
      title: care_type === Care.birthday ? '生日祝福' : `入职${years}周年祝福`,
      content: words[0],
      about: greeting_id,
      customer_id,
    })
  }
  const releasing = jobs.later('send greeting', release)

  /** Sends it at once, or at `time`. */
  function greet(me: Reader, staff_id: number, years: number, template: Template, time?: string) {
    const { greeting_id } = greetings.add(me, {
      ...template,
      staff_id,
      years,
      code: randomBytes(16).toString('hex'),
      release_type: time ? Release.later : Release.now,
      release_status: Status.waiting,
      release_time: time ?? clock.stamp(),
      planned_by: me.staff_id,
    })
    const greeting = { greeting_id, customer_id: me.customer_id }
    if (time) releasing.at(time, greeting)
    else release(greeting)
  }

  /** The day that it is for is another one. */
  function move(me: Reader, greeting_id: number, release_time: string, years: number) {
    greetings.change(me, { greeting_id, release_time, years })
    releasing.at(release_time, { greeting_id, customer_id: me.customer_id })
  }

  notices.views.set(NoticeType.care, (greeting_id, customer_id) => {
    const company = { customer_id, staff_id: 0 }
    const { staff_id, real_name, avatar, care_type, years, code, words } = greetings.one(
      company,
      Number(greeting_id),
    )
    return {
      remind_type: care_type === Care.birthday ? 5 : 6,
      content: words.map((value) => ({ value })),
      bg_img_data: { staff_id, real_name, avatar, year_num: years, bg_img: pictureOf(BANNERS[care_type]!) },
      jump_url: `${service.origin}/greeting/#${code}`,
    }
  })
  service.open('POST', 'site/greeting', { code: must(GONE) }, (_, { code }) => {
    const found = people
      .companies()
      .flatMap((company) => greetings.all({ ...company, staff_id: 0 }, { code }))[0]
    const { real_name, avatar, years, words, picture, top, staff_id } = found ?? refuse(GONE)
    return {
      person: { real_name, avatar },
      years,
      words,
      picture: pictureOf(picture),
      top,
      from: people.company(people.staff(staff_id)!.customer_id)!.customer_name,
    }
  })

  /** Templates are written in the company's console. */
  service.control('drop_greeting_templates', { care_type: num, send_type: num }, (me, kind) =>
    templates.clear(me, kind),
  )

  const firstOf = (care_type: number) => templatesAtFirst.find((one) => one.care_type === care_type)!
  service.steps('greeting templates', [
    () => {
      for (const { customer_id } of people.companies())
        for (const template of templatesAtFirst) templates.add({ customer_id, staff_id: 0 }, template)
    },
  ])
  service.steps('greetings', [
    () => {
      const today = clock.today()
      for (const staff of peopleToSignInAs(people)) {
        const [joined, day] = [Number(staff.entry_date.slice(0, 4)), staff.entry_date.slice(4)]
        const year = Number(today.slice(0, 4)) - Number(day > today.slice(4))
        if (joined && year > joined)
          clock.at(Date.parse(`${year}${day}T09:00`), () =>
            greet({ ...staff, staff_id: 0 }, staff.staff_id, year - joined, firstOf(Care.anniversary)),
          )
      }
    },
    // Earlier ones had no template.
    () => {
      for (const { customer_id } of people.companies()) {
        const company = { customer_id, staff_id: 0 }
        for (const { greeting_id, care_type, create_time, release_time } of greetings.all(company))
          if (!release_time)
            greetings.change(company, { greeting_id, release_time: create_time, ...firstOf(care_type) })
      }
    },
  ])

  return { templates, greetings, greet, move }
}
export type Greetings = ReturnType<typeof openGreetings>
