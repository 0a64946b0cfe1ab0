/*
 * Posts cards for birthdays, first days and anniversaries into a company's group, and offers
 * wishes to answer them with. Calling `greetings` sets up its table and the routes for the wishes,
 * and gives back `greet`, which does its work once a day for a company. `cardsFor` finds what
 * there is to celebrate about one person, and `together` merges cards where there are too many of
 * a kind. What these two put into `ext_param` decides later which wishes a card is offered.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import type { Chats } from './chats.ts'
import { type MessageCard, CardType, MessageType } from './messages.ts'

/**
 * Has a name because the route below has to recognise it among the others.
 */
const LONG_KEPT = '{years}年如一日的坚持，值得为你鼓掌！'
/** One year, or two, is not long. */
const LONG = 3
/**
 * The keys are also the last part of the routes, so renaming one changes the address that clients
 * call.
 */
const WISHES = {
  /** `{name}` becomes the person's name. */
  getBirthdayBlessingWords: [
    '{name}，生日快乐！愿你眼里有光，心中有爱，前路皆坦途。',
    '祝{name}生日快乐，新的一岁平安喜乐，所愿皆成真！',
    '生日快乐，{name}！感谢有你一起并肩，今天一定要开开心心。',
    '{name}，又长大一岁啦，愿工作顺利，生活甜甜！',
  ],
  getOnboardingWishes: [
    '欢迎加入我们，以后请多多关照！',
    '热烈欢迎新同事，期待一起做成更多有意思的事！',
    '欢迎欢迎！有什么需要帮忙的随时找我。',
    '很高兴认识你，祝你在这里工作愉快！',
  ],
  /** `{years}` becomes the number of years. */
  getAnniversaryWishes: [
    '入职{years}周年快乐！感谢一路同行。',
    LONG_KEPT,
    '祝贺{years}周年，未来继续并肩前行！',
    '{years}周年快乐，愿热爱不减，收获满满！',
    '感谢一路同行，未来继续并肩前行！',
  ],
}

/** The company greets its people in its own group; others answer with a wish. */
export function greetings({ service, people }: House, chats: Chats) {
  const { db, clock } = service
  service.steps('chat greetings', [
    'CREATE TABLE IF NOT EXISTS chat_greeted (customer_id INTEGER PRIMARY KEY, day TEXT NOT NULL)',
  ])

  for (const [call, list] of Object.entries(WISHES))
    service.get(`desktop/mit.chat_group/${call}`, { message_id: num }, (me, { message_id }) => {
      // Being in the group now is required, not just knowing the number of a message. The lines
      // after `refuse` rely on its not returning.
      const message = chats.messages.get(message_id)
      const place = message && chats.conversations.membership(message.group_id, me.staff_account_id)
      if (!message?.card || !place?.active) refuse('祝福卡片不存在')
      const { many, years } = message.card.ext_param
      // Those who are greeted together haven't been here for the same time.
      const fits = (wish: string) => !many || !wish.includes('{years}')
      // After two years the wish for long service is left out, from three on it is offered. A
      // shared card has no `years`, so just the wishes without that placeholder remain.
      // Placeholders go out unfilled.
      return { list: list.filter((wish) => fits(wish) && (wish !== LONG_KEPT || Number(years) >= LONG)) }
    })

  /** Once a day, when the first of the company comes in. */
  return function greet(customer_id: number) {
    const day = clock.today()
    // The update is skipped if the day is the same, so `changes` is 0 from the second call of a
    // day on. That makes the table the guard against greeting twice.
    const { changes } = db
      .prepare(
        `INSERT INTO chat_greeted VALUES (?, ?)
         ON CONFLICT DO UPDATE SET day = excluded.day WHERE day <> excluded.day`,
      )
      .run(customer_id, day)
    if (!changes) return
    // The day is noted by now, so a company without a group isn't tried again before the next day.
    const group_id = chats.conversations.companyGroup(customer_id)
    if (!group_id) return

    const staff = people.colleagues(customer_id)
    const birthdays = people.birthdays(customer_id)
    const company = people.company(customer_id)!.customer_name
    // Who has no known birthday gets an empty string, which matches no day.
    const cards = staff.flatMap((one) => cardsFor(day, one, birthdays.get(one.staff_id) ?? '', company))
    for (const card of together(cards)) chats.post(group_id, { uid: 0, type: MessageType.card, card })
  }
}

/** More of one kind than these share a card. */
const FEW = 3
/** So many names can be read on it. */
const NAMED = 30
/**
 * Also the list of kinds that `together` lets through: a card of another type would be dropped.
 * Number keys come out in ascending order, so the values of `CardType` decide which kind is posted
 * first.
 */
const SHARED: Partial<Record<MessageCard['type'], (count: number) => Pick<MessageCard, 'title' | 'des'>>> = {
  [CardType.birthday]: (count) => ({
    title: `祝今天过生日的${count}位同事生日快乐！`,
    des: '愿新的一岁平安喜乐，万事顺遂。',
  }),
  [CardType.welcome]: (count) => ({ title: `欢迎${count}位新同事加入`, des: '期待一起做成更多有意思的事。' }),
  [CardType.anniversary]: (count) => ({
    title: `${count}位同事今天入职周年`,
    des: '感谢一路同行，期待更多精彩。',
  }),
}
/** A large company has many to greet on some days. */
export function together(cards: MessageCard[]): MessageCard[] {
  return Object.entries(SHARED).flatMap(([type, words]) => {
    const those = cards.filter((card) => card.type === Number(type))
    // Three cards are posted one by one, four become one.
    if (those.length <= FEW) return those
    // Birthday cards carry the name as `birth_user`, the others as `user`.
    const names = those.map(({ ext_param: { user, birth_user } }) => String(user ?? birth_user))
    // With 35 people, 30 names are followed by “等35人”; with 30 nothing is added.
    const rest = names.length > NAMED ? `等${names.length}人` : ''
    const { title, des } = words(names.length)
    return {
      ...{ type: those[0]!.type, title, cover: '' },
      des: `${names.slice(0, NAMED).join('、')}${rest}：${des}`,
      ext_param: { user: '各位同事', many: 1 },
    }
  })
}

/** What there is to celebrate about a person on a day. */
export function cardsFor(day: string, staff: Staff, birthday: string, company: string): MessageCard[] {
  const { staff_account_id: uid, real_name: user, avatar, entry_date } = staff
  // Dates are written as year-month-day, so what follows the fifth character is month and day:
  // “2026-03-11” gives “03-11”.
  const today = (date: string) => date.slice(5) === day.slice(5)
  // Compares the calendar years only, which is right for an anniversary because month and day
  // match there.
  const years = Number(day.slice(0, 4)) - Number(entry_date.slice(0, 4))
  const person = { uid, user, avatar, years, entry_date }
  const cards: MessageCard[] = []
  if (today(birthday))
    cards.push({
      type: CardType.birthday,
      title: `祝${user}生日快乐！`,
      des: '愿你新的一岁平安喜乐，万事顺遂。',
      cover: 'birthday',
      ext_param: { birth_uid: uid, birth_user: user, birth_avatar: avatar, birth_date: birthday },
    })
  // Has to come before the anniversary, as the first day matches its own month and day, too.
  // `years > 0` keeps out entry dates in years to come.
  if (entry_date === day)
    cards.push({
      type: CardType.welcome,
      title: `欢迎${user}加入${company}`,
      des: [staff.depart_name, staff.post_name].filter(Boolean).join(' · '),
      cover: '',
      ext_param: person,
    })
  else if (today(entry_date) && years > 0)
    cards.push({
      type: CardType.anniversary,
      title: `${user}入职${years}周年`,
      des: '感谢一路同行，期待更多精彩。',
      cover: 'anniversary',
      ext_param: person,
    })
  // Holds two cards if the birthday falls on the day of entry, and none on most days.
  return cards
}
