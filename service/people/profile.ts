/*
 * Registers the calls with which a signed-in person reads and changes his own account. Each
 * handler takes the account from `me`, never from the input, and writes through `people` or
 * `sessions`. Changes of password or number and cancelling take two calls: one sends a code for a
 * number and a purpose, the other checks it against the same two before anything is written.
 * `refuse` doesn't return, so the lines after it can rely on what was checked.
 */
import { refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { RIGHTS } from '../ground/news.ts'
import { num, text } from '../input.ts'
import { onlineState, ONLINE_STATES } from './online.ts'
import { hashPassword } from './password.ts'
import { presentWork } from './records.ts'
import { MODULES, type Right } from './rights.ts'
import type { Purpose } from './sms.ts'

/**
 * Eleven digits, the first a 1 and the second from 3 to 9: 13800000003 passes, 12800000003 and
 * +8613800000003 don't.
 */
export const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** What a person sees and changes of himself. */
export function profile({ service, people, sessions, sms, files, badges }: House) {
  // Gives nothing for who is in no company yet, as `presentWork` then has no staff entry to show.
  service.get('desktop/staff.MyInfo/GetMyinfo', {}, (me) =>
    presentWork(people, people.account(me.staff_account_id)!),
  )

  const state = service.personal('GET', 'desktop/staff.MyInfo/my_get_info', {}, (me) => {
    const account = people.account(me.staff_account_id)!
    return {
      online_state_name: onlineState(account.online_state).name,
      online_states: ONLINE_STATES,
      customer: people.company(account.customer_id)?.customer_name ?? '',
    }
  })

  service.personal('POST', 'desktop/staff.MyInfo/set_online_state', { state: num }, (me, { state }) => {
    if (!ONLINE_STATES.some((one) => one.state === state)) refuse('没有这个状态')
    people.changeAccount(me.staff_account_id, { online_state: state })
  })

  service.get('desktop/staff.MyInfo/noticeNum', {}, (me) => badges.of(me))

  service.get('desktop/home.power/getUserPermissions', {}, (me) => {
    service.news.read(me.customer_id, RIGHTS, me.staff_id)
    const open = (right: Right) => Number(people.may(me.staff_id, right))
    // Each module has its own flag and those of its rights, as 1 or 0: `hr_open.subs.staff_roster`
    // tells whether the roster is open.
    return {
      powers: Object.fromEntries(
        Object.entries(MODULES).map(([module, rights]) => [
          module,
          {
            open: open(module as Right),
            subs: Object.fromEntries(rights.map((right) => [right, open(right)])),
          },
        ]),
      ),
    }
  })

  service.personal('POST', 'api/registration.Info/UpPhoto', {}, (me, _, [photo]) => {
    if (!photo) refuse('请选择图片')
    // The pattern covers the whole type, so `image/svg+xml` is refused although it is an image.
    if (!/^image\/(png|jpe?g|gif|webp|bmp)$/.test(photo.type)) refuse('请选择图片文件')
    // The limit is 10,485,760 bytes, and a picture of exactly that size still passes.
    if (photo.bytes.length > 10 * 1024 * 1024) refuse('图片大小不能超过10MB')
    return files.keep('avatars', photo, me.staff_account_id)
  })

  service.personal('POST', 'desktop/staff.MyInfo/SetAvatar', { avatar: text }, (me, { avatar }) => {
    // A path without a kept file gives undefined here and is refused just like a file that is no
    // image.
    if (!files.find(avatar)?.type.startsWith('image/')) refuse('请先上传图片')
    people.changeAccount(me.staff_account_id, { avatar })
  })

  // Changes that need a code sent by SMS.

  const ownMobile = (staff_account_id: number) => people.account(staff_account_id)!.mobile

  // Both calls do the same and differ only in the purpose, which keeps a code for the password
  // from cancelling the account.
  for (const [path, purpose] of [
    ['desktop/staff.MyInfo/SensSmsForEditPasword', 'password'],
    ['desktop/staff.MyInfo/SenSmsForUnAccount', 'cancel'],
  ] satisfies [string, Purpose][])
    service.personal('POST', path, { mobile: text }, (me, { mobile }) => {
      if (mobile !== ownMobile(me.staff_account_id)) refuse('请使用当前账号的手机号')
      sms.send(mobile, purpose)
      return say('验证码已发送')
    })

  service.personal(
    'POST',
    'desktop/staff.MyInfo/EditPasword',
    { password: text, code: text },
    (me, { password, code }) => {
      // Checked before the code, so that a password of the wrong length doesn't cost the person
      // his code.
      if (password.length < 6 || password.length > 32) refuse('密码长度为6到32位')
      sms.check(ownMobile(me.staff_account_id), 'password', code)
      people.changeAccount(me.staff_account_id, { password: hashPassword(password) })
    },
  )

  const freeMobile = (mobile: string) => {
    if (!isMobile(mobile)) refuse('请输入正确的手机号')
    sessions.checkFree(mobile)
  }
  service.personal('POST', 'desktop/staff.MyInfo/SenSmsForEditMobile', { mobile: text }, (_, { mobile }) => {
    freeMobile(mobile)
    sms.send(mobile, 'mobile')
    return say('验证码已发送')
  })
  service.personal(
    'POST',
    'desktop/staff.MyInfo/EditMobile',
    { mobile: text, code: text },
    (me, { mobile, code }) => {
      // Checked again, as somebody may have taken the number since the code was sent.
      freeMobile(mobile)
      // The code went to the new number, so this shows that he holds that one, not the old one.
      sms.check(mobile, 'mobile', code)
      // Also removes a nameless account that holds the number and ends its sessions before the
      // number moves over.
      sessions.takeOver(mobile, me.staff_account_id)
    },
  )

  service.personal('POST', 'desktop/staff.MyInfo/UnAccount', { code: text }, (me, { code }) => {
    // Read before anything is changed. Person 6 gives two entries here, and both are closed below.
    const works = people
      .companiesOf(me.staff_account_id)
      .map((company) => people.staffOf(me.staff_account_id, company.customer_id)!)
    // Owning one company is enough to stop him, even if he is plain staff in the others.
    const owned = works.find((staff) => staff.role === 'owner')
    if (owned)
      refuse(
        `您是${people.company(owned.customer_id)!.customer_name}的超级管理员，请先在管理后台将超级管理员移交给他人`,
      )
    sms.check(ownMobile(me.staff_account_id), 'cancel', code)
    // With work left the account has to stay, as his staff entries refer to it; without any it is
    // cancelled altogether.
    if (works.length) {
      // His companies still know him and his number, and may open the client for him again.
      works.forEach(({ staff_id }) => people.changeStaff(staff_id, { opened: 0 }))
      people.changeAccount(me.staff_account_id, { password: '', activated: 0 })
      people.cancels.tell(me.staff_account_id)
    } else people.cancelAccount(me.staff_account_id)
    // Ends his sessions on all devices, this one included, so it comes after all that is done in
    // his name.
    sessions.cancel(me.staff_account_id)
  })

  return { state }
}
