/*
 * Issues pay slips for a company's month and lets each person read, confirm and question his own.
 * A sheet holds the month and its rules, and must be stored before the slips that point to it.
 * Slips come from a monthly job, a control call or the seeding, and a notice carries the slip's
 * random id to its owner. He trades his password for a token, and the token's age and the sheet's
 * rules decide whether amounts are shown. Reading and confirming write times on the slip and move
 * the card of its notice along.
 */
import { randomBytes } from 'node:crypto'
import dayjs from 'dayjs'
import { array } from 'valibot'
import { type Member, refuse, say } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import { checkSignature } from '../../ground/signature.ts'
import type { House } from '../../house.ts'
import { must, num, orMade, orNum, orText, text } from '../../input.ts'
import { NoticeType } from '../../notices/kinds.ts'
import type { Staff } from '../../people/directory.ts'
import { paid } from './items.ts'
import { openQueryPasswords } from './query-passwords.ts'
import type { Salaries } from './salaries.ts'

/** Whom the first notices of a new company are for: the people one signs in as. */
const FIRST_TOLD = [1, 2, 3, 4, 5, 6].map((ending) => String(13_800_000_000 + ending))

/** What people were paid in a month. Each sees his own alone, behind a password, and confirms that he got it. */
export function paySlips(house: House, salaries: Salaries) {
  const { service, people, departures, notices, jobs } = house
  const { clock } = service
  const passwords = openQueryPasswords(house)

  // Serves both as the shape of a stored sheet and as the input of the control call, so a field
  // added here also becomes one that can be sent.
  const sheetFields = {
    /** As `YYYY-MM`. */
    month: must('请选择计薪月份'),
    /** Confirmed by hand, or with one's face on the phone. */
    is_sign: orNum(),
    is_face_auth: orNum(),
    /** Nobody reads it before he has confirmed it. */
    is_sign_to_see: orNum(),
    /** How long it can be read at a time; 0 for as long as one likes. */
    view_seconds: orNum(),
  }
  const sheets = records(house, 'pay_sheets', {
    id: 'staff_pay_sheet_id',
    fields: sheetFields,
    by: ['month'],
  })
  // `header_list` and `serialize_field` run in parallel. An empty `see_time` or `receive_time`
  // means that it hasn't happened yet, and code below tests for ''.
  const slips = records(house, 'pay_slips', {
    id: 'number',
    fields: {
      /** Not to be guessed: the only name that leaves the service. */
      staff_pay_slip_id: text,
      staff_pay_sheet_id: num,
      salary_payable: text,
      paid_salary: text,
      header_list: array(text),
      serialize_field: array(text),
      see_time: orText(),
      receive_time: orText(),
      sign: orText(),
    },
    by: ['staff_pay_slip_id'],
    own: true,
  })
  // `back_time` and `back_content` stay empty until the question is answered.
  const questions = records(house, 'pay_slip_questions', {
    id: 'feedback_id',
    fields: {
      staff_pay_slip_id: text,
      content: must('请输入反馈内容'),
      back_time: orText(),
      back_content: orText(),
    },
    by: ['staff_pay_slip_id'],
    own: true,
  })

  /** Also who has left since the month began: he may come back, or hasn't left after all. */
  const everybodyIn = (customer_id: number, month: string) => [
    ...people.colleagues(customer_id),
    ...people.former(customer_id).filter((staff) => departures.dayOf(staff) > `${month}-01`),
  ]
  type Sheet = Parameters<typeof sheets.add>[1]
  /** Pays everybody who earned something in that month, as it was set on its last day. */
  function issue(customer_id: number, sheet: Sheet, receive_time = '') {
    const { month } = sheet
    // Sheets belong to the company and not to a person, hence staff id 0.
    const company = { customer_id, staff_id: 0 }
    // The month is later joined into dates and compared as text, so it must have this very form:
    // '2026-2' and '2026-13' are refused.
    if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(month)) refuse('请选择计薪月份')
    if (sheets.all(company, { month }).length) refuse(`${nameOf(month)}已发放`)
    // The sheet goes in first because `pay` reads the month back through its id.
    const { staff_pay_sheet_id } = sheets.add(company, sheet)
    const issued = new Map<Staff, string>()
    // Whoever left on 2026-03-20 still counts for 2026-03, as that day lies after 2026-03-01.
    // Someone whose day is the 1st itself doesn't.
    for (const staff of everybodyIn(customer_id, month)) {
      const id = pay(staff, staff_pay_sheet_id, receive_time)
      // Whoever earned nothing has no slip and stays out of the map, so he isn't told of one
      // either.
      if (id) issued.set(staff, id)
    }
    return issued
  }
  // A given `receive_time` makes the slip one that was already seen and confirmed at that moment;
  // left out, it is new. Returns the slip's public id, or nothing when there is no slip.
  function pay(staff: Staff, staff_pay_sheet_id: number, receive_time = '') {
    const { month } = sheets.one(staff, staff_pay_sheet_id)
    // The last day decides: for '2026-02' salaries are asked as of 2026-02-28, so a change made
    // during the month counts in full.
    const earned = salaries.earned(staff, dayjs(month).endOf('month').format('YYYY-MM-DD'))
    if (!earned.length) return
    // 18 random bytes give 24 characters that can stand in a URL without escaping.
    const staff_pay_slip_id = randomBytes(18).toString('base64url')
    const seen = { see_time: receive_time, receive_time, sign: '' }
    slips.add(staff, { ...paid(earned), ...seen, staff_pay_slip_id, staff_pay_sheet_id })
    return staff_pay_slip_id
  }
  // '2026-03' becomes 2026年3月, without the leading zero.
  const inWords = (month: string) => dayjs(month).format('YYYY年M月')
  const nameOf = (month: string) => `${inWords(month)}工资条`
  // `about` is the slip's public id, by which the notice is found again when the slip is read or
  // confirmed. The card starts at status 1, goes to 2 when seen and to 3 when confirmed.
  const tell = ({ staff_id }: Staff, about: string, month: string) =>
    notices.send(staff_id, {
      notice_type: NoticeType.paySlip,
      title: nameOf(month),
      content: '您的工资条已发放，请查收',
      about,
      card: {
        remind_type: 3,
        remind_status: 1,
        remind_status_cn: '未查收',
        content: [
          { field: '计薪月份', value: inWords(month) },
          { field: '发放时间', value: clock.stamp().slice(0, 16) },
        ],
      },
    })

  // Signed by hand, readable before signing, and for five minutes after each unlocking.
  const usual = { is_sign: 1, is_face_auth: 0, is_sign_to_see: 0, view_seconds: 300 }
  /** Each month's end brings everybody his pay slip. */
  const paying = jobs.later('pay slip', (about: { staff_id: number; staff_pay_sheet_id: number }) => {
    // Runs once for each person and looks him up afresh. The job carries only ids, so salary and
    // month are read when it runs.
    const staff = people.staff(about.staff_id)!
    const id = pay(staff, about.staff_pay_sheet_id)
    if (id) tell(staff, id, sheets.one(staff, about.staff_pay_sheet_id).month)
  })
  const planMonths = jobs.monthly('pay slips of a month', () => {
    // The month just ended: in April 2026 this is 2026-03, and in January it is December of the
    // year before.
    const month = dayjs(clock.now()).subtract(1, 'month').format('YYYY-MM')
    for (const { customer_id } of people.companies()) {
      const company = { customer_id, staff_id: 0 }
      // A month already issued, be it by an earlier run or by the control call, is left alone, so
      // nobody is paid twice for it.
      if (sheets.all(company, { month }).length) continue
      const { staff_pay_sheet_id } = sheets.add(company, { ...usual, month })
      const everybody = everybodyIn(customer_id, month)
      // Due at once, one job per person, since the sheet they all refer to is already stored.
      paying.all(
        clock.stamp(),
        everybody.map(({ staff_id }) => ({ staff_id, staff_pay_sheet_id })),
      )
    }
  })

  // Takes the direct way, without jobs: all slips are made before the first notice goes out, and a
  // refused month tells nobody.
  service.control('pay-slips', sheetFields, (me, sheet) =>
    issue(me.customer_id, sheet).forEach((id, staff) => tell(staff, id, sheet.month)),
  )
  service.steps('pay slips', [
    () => {
      const ago = (months: number) => dayjs(clock.now()).subtract(months, 'month').format('YYYY-MM')
      for (const { customer_id } of people.companies()) {
        // The older month is history: seen and confirmed at the time of seeding, with no notice.
        // Only the month after it is left open.
        issue(customer_id, { ...usual, month: ago(2) }, clock.stamp())
        for (const [staff, id] of issue(customer_id, { ...usual, month: ago(1) }))
          if (FIRST_TOLD.includes(staff.mobile)) tell(staff, id, ago(1))
      }
    },
    planMonths,
  ])

  const gone = '工资条不存在或已被撤回'
  const own = { staff_pay_slip_id: must(gone) }
  // Looks among the person's own slips only, so a colleague's id gets the same answer as one that
  // doesn't exist. Endpoints call it even where they ignore the result, just for this refusal.
  const one = (me: Member, staff_pay_slip_id: string) =>
    slips.all(me, { staff_pay_slip_id })[0] ?? refuse(gone)
  const call = (name: string) => `desktop/payslip.StaffPaySlip/${name}`

  // Tells the password page whose password is wanted, and gives no amounts, as no token is needed
  // here.
  const owner = service.get(call('inputPassword'), own, (me, { staff_pay_slip_id }) => {
    one(me, staff_pay_slip_id)
    const { avatar, real_name, mobile } = people.account(me.staff_account_id)!
    return {
      info: { avatar, real_name, mobile, customer_name: people.company(me.customer_id)!.customer_name },
    }
  })
  service.post(call('inputPassword'), { ...own, password: text }, (me, { staff_pay_slip_id, password }) => {
    // The slip must be his, but the token isn't tied to it: it is made from person and password
    // and opens his other slips too.
    one(me, staff_pay_slip_id)
    return { token: passwords.unlock(me, password) }
  })
  service.post(
    call('forgetPassword'),
    { mobile: text, sms: text, password: text, confirm_password: text },
    (me, { mobile, sms, password, confirm_password }) => {
      // Number and passwords are compared before the code is checked, so a slip in typing is
      // refused without touching the code. The number must be that of the signed-in account.
      if (mobile !== people.account(me.staff_account_id)!.mobile) refuse('请输入您登录使用的手机号')
      if (!password) refuse('请输入查询密码')
      if (password !== confirm_password) refuse('两次输入密码不一致')
      house.sms.check(mobile, 'payslip', sms)
      passwords.set(me, password)
      return say('密码重置成功')
    },
  )

  const seen = { ...own, token: text }
  const details = service.get(call('payslipDetails'), seen, (me, { staff_pay_slip_id, token }) => {
    // Refuses a token that doesn't hold for this person, and otherwise gives the moment of
    // unlocking, from which the reading time counts.
    const since = passwords.check(me, token)
    const slip = one(me, staff_pay_slip_id)
    const { view_seconds, month, is_sign, is_face_auth, is_sign_to_see } = sheets.one(
      me,
      slip.staff_pay_sheet_id,
    )
    // Seconds are rounded down, so after 299.9 of 300 seconds one is left, and at 300 none.
    const left = Math.max(0, view_seconds - Math.floor((clock.now() - since) / 1000))
    // With `view_seconds` 0 nothing is left either, but there is no limit, so the slip isn't
    // hidden.
    const is_hide = Number(view_seconds > 0 && !left)
    const isReadable = !is_hide && (!is_sign_to_see || slip.receive_time !== '')
    // Only the first readable opening is stamped; later ones keep the first time.
    if (isReadable && !slip.see_time) {
      slips.change(me, { number: slip.number, see_time: clock.stamp() })
      // Who had to confirm it before he could read it is further than that.
      if (!slip.receive_time)
        notices.change(NoticeType.paySlip, staff_pay_slip_id, { card: { remind_status: 2 } })
    }
    // Stands outside the condition above, so a slip that was seeded or confirmed before its first
    // opening also has its notice marked as read.
    if (isReadable) notices.read(me, NoticeType.paySlip, staff_pay_slip_id)
    // `slip` was loaded before the stamp, so its `see_time` may still be empty here; `is_see`
    // therefore looks at `isReadable` as well. The column names go out even when the amounts are
    // blank.
    const { header_list, serialize_field, salary_payable, paid_salary } = slip
    return {
      info: {
        staff_pay_slip_id,
        staff_pay_sheet_id: slip.staff_pay_sheet_id,
        pay_sheet_name: nameOf(month),
        ...{ month, is_sign, is_face_auth, is_sign_to_see },
        ...(isReadable
          ? { serialize_field, salary_payable, paid_salary }
          : { serialize_field: [], salary_payable: '', paid_salary: '' }),
        is_hide,
        hide_time_left: left,
        is_see: Number(isReadable || slip.see_time !== ''),
        receive_status: Number(slip.receive_time !== ''),
      },
      header_list,
    }
  })
  // Needs no token because it names only ids and months. Months as `YYYY-MM` sort properly as
  // text, here newest first.
  const list = service.get(call('staffPaySlipList'), {}, (me) => ({
    list: slips
      .all(me)
      .map(({ staff_pay_slip_id, staff_pay_sheet_id }) => ({
        staff_pay_slip_id,
        staff_pay_sheet_id,
        month: sheets.one(me, staff_pay_sheet_id).month,
      }))
      .toSorted((a, b) => b.month.localeCompare(a.month)),
  }))
  service.post(call('receive'), { ...seen, sign: orMade }, (me, { staff_pay_slip_id, token, sign }) => {
    // Comes before the answer to a repeated request, so a second press also needs a token that
    // holds.
    passwords.check(me, token)
    const { number, receive_time, staff_pay_sheet_id } = one(me, staff_pay_slip_id)
    // Who asks again has perhaps not heard the answer.
    if (receive_time) return
    const { is_sign, is_face_auth } = sheets.one(me, staff_pay_sheet_id)
    // A slip to be confirmed by face can't be confirmed through this call, even if the sheet asks
    // for a signature too.
    if (is_face_auth) refuse('请前往移动端进行人脸签收')
    if (is_sign) checkSignature(sign)
    // A signature nobody asked for hasn't been checked, so it isn't kept.
    slips.change(me, { number, receive_time: clock.stamp(), sign: is_sign ? sign : '' })
    notices.change(NoticeType.paySlip, staff_pay_slip_id, {
      card: { remind_type: 4, remind_status: 3, remind_status_cn: '已查收' },
    })
  })

  // The inner `own` hides the outer one: here it is the sent slip id, ready to be spread into the
  // question.
  service.post('desktop/staff.Feedback/feedback', { ...own, content: text }, (me, { content, ...own }) => {
    const { month } = sheets.one(me, one(me, own.staff_pay_slip_id).staff_pay_sheet_id)
    questions.add(me, { ...own, content, back_time: '', back_content: '' })
    // Whoever minds the staff may ask about his own slip, and then another minder is told. Without
    // another one the question is kept, but no notice goes out.
    const minder = people.minders(me.customer_id).find(({ staff_id }) => staff_id !== me.staff_id)
    if (minder)
      notices.send(minder.staff_id, {
        notice_type: NoticeType.approval,
        title: '工资条反馈',
        content: `${me.real_name}对“${nameOf(month)}”有疑问：${content}`,
        card: {
          infos: [
            { field: '员工', value: me.real_name },
            { field: '计薪月份', value: inWords(month) },
            { field: '反馈内容', value: content },
          ],
        },
      })
  })
  service.get(call('feedbackReply'), own, (me, own) => ({ list: questions.all(me, own) }))
  service.control('pay-slip-answer', { back_content: text }, (me, { back_content }) => {
    // The default is evaluated only when the list is empty, so `refuse` runs just when there is no
    // question to answer.
    const [{ feedback_id } = refuse('没有反馈')] = questions.all(me)
    questions.change(me, { feedback_id, back_content, back_time: clock.stamp() })
  })

  return { owner, details, list, questions }
}
