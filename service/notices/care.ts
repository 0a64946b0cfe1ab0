/*
 * Stores greetings, sends each as a notice and shows it on a page that needs no more than its
 * code. `greet` adds the record first, because the notice refers to it by id; the view registered
 * for this kind later turns that id into a card with a link, and the page hands the code from the
 * link to `site/greeting`. Greetings come from the control call and from the step that gives the
 * seeded people their latest anniversary.
 */
import { randomBytes } from 'node:crypto'
import { refuse } from '../frame.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, num, orNum, text } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { NoticeType } from './kinds.ts'

export const Care = { birthday: 1, anniversary: 2 } as const
/**
 * Keyed by the codes in `Care`, as `PICTURES` is. The first line is also the content of the
 * notice, while the card and the page show them all.
 */
const WORDS: Record<number, string[]> = {
  1: ['生日快乐！', '愿你新的一岁平安喜乐，万事顺遂。'],
  2: ['感谢你一路同行！', '每一份付出我们都看在眼里，期待与你一起走得更远。'],
}
/**
 * One answer for a call without a code and for a code that finds nothing.
 */
const GONE = '祝福不存在或已被删除'
const PICTURES: Record<number, string> = { 1: 'birthday', 2: 'anniversary' }

/** The company greets its people on their birthday, and on the day on which they joined. */
export function care(house: House) {
  const { service, people, notices } = house
  const greetings = records(house, 'greetings', {
    id: 'greeting_id',
    // Whoever has the code may read the greeting, like a card in an envelope.
    fields: { staff_id: num, care_type: num, years: orNum(), code: text },
    by: ['code'],
  })

  function greet({ staff_id, customer_id }: Staff, care_type: number, years: number) {
    // 16 random bytes make 32 hex digits. The code is all that the page is asked for, so it must
    // not be guessable.
    const code = randomBytes(16).toString('hex')
    const { greeting_id } = greetings.add({ staff_id, customer_id }, { staff_id, care_type, years, code })
    notices.send(staff_id, {
      notice_type: NoticeType.care,
      title: care_type === Care.birthday ? '生日祝福' : `入职${years}周年祝福`,
      content: WORDS[care_type]![0],
      about: greeting_id,
      customer_id,
    })
  }

  const pictureOf = (care_type: number) => `${service.origin}/pictures/${PICTURES[care_type]}.png`
  // A view gets the greeting's id and the company but no person, hence the `staff_id` of 0. The
  // code stands behind the # of the link, a part that browsers don't send when they load a page.
  notices.views.set(NoticeType.care, (greeting_id, customer_id) => {
    const company = { customer_id, staff_id: 0 }
    const { staff_id, care_type, years, code } = greetings.one(company, Number(greeting_id))
    const { real_name, avatar } = people.staff(staff_id)!
    return {
      remind_type: care_type === Care.birthday ? 5 : 6,
      content: WORDS[care_type]!.map((value) => ({ value })),
      bg_img_data: { staff_id, real_name, avatar, year_num: years, bg_img: pictureOf(care_type) },
      jump_url: `${service.origin}/greeting/#${code}`,
    }
  })
  service.open('POST', 'site/greeting', { code: must(GONE) }, (_, { code }) => {
    // Who calls is ignored and no company is given, so the code is looked up in each of them.
    const found = people
      .companies()
      .flatMap((company) => greetings.all({ ...company, staff_id: 0 }, { code }))[0]
    const { staff_id, care_type, years } = found ?? refuse(GONE)
    const { real_name, avatar, customer_id } = people.staff(staff_id)!
    return {
      person: { real_name, avatar },
      years,
      words: WORDS[care_type],
      picture: pictureOf(care_type),
      from: people.company(customer_id)!.customer_name,
    }
  })

  service.control('greet', { care_type: orNum(Care.birthday), years: orNum() }, (me, { care_type, years }) =>
    greet(people.staff(me.staff_id)!, care_type, years),
  )
  service.steps('greetings', [
    () => {
      const today = service.clock.today()
      for (const staff of peopleToSignInAs(people)) {
        const [joined, day] = [Number(staff.entry_date.slice(0, 4)), staff.entry_date.slice(4)]
        // For an entry on 2020-05-10 and a today of 2024-03-01, '-05-10' sorts after '-03-01', so
        // the latest anniversary was in 2023 and the greeting says 3 years. On the day itself this
        // year counts.
        const year = Number(today.slice(0, 4)) - Number(day > today.slice(4))
        // Leaves out people without a readable entry year and those who haven't completed their
        // first year.
        if (joined && year > joined)
          service.clock.at(Date.parse(`${year}${day}T09:00`), () =>
            greet(staff, Care.anniversary, year - joined),
          )
      }
    },
  ])
}
