import { draftIn } from '/draft.js'
import { act, call, drawPerson, element, handIn, make, show } from '/page.js'
import { partsIn } from '/parts.js'

/** Names of the pages that the desktop opens. */
const CLOCK = '/pages/attendance/home'
const FILE = '/pages/file/file'
const PAGES = {
  [CLOCK]: '假勤应用',
  '/pages/attendance/statistics/staff/day': '考勤统计',
  '/pages/attendance/statistics/staff/month': '本月考勤',
  '/subpkg/payslip/payslip': '加密工资条',
  '/pages/prove/prove': '开具证明',
  '/pages/growth_record/growth_record': '我的成长',
  '/pages/contract/contract': '我的合同',
  [FILE]: '我的档案',
}

/** The code in the address works once; a page that is loaded again goes on with what it got for it. */
async function enter({ tempCode, staff_id, customer_id }) {
  const kept = read(tempCode)
  if (kept) return kept
  const session = await call('site/staff.Auth/tempCodeLogin', { tempCode, staff_id, customer_id })
  try {
    sessionStorage.setItem(tempCode, JSON.stringify(session))
  } catch {
    // A frame without storage of its own signs in for as long as it is shown.
  }
  return session
}
function read(tempCode) {
  try {
    return JSON.parse(sessionStorage.getItem(tempCode))
  } catch {
    return null
  }
}

const file = partsIn(element('parts'))
const fileDraft = draftIn(element('invitation'), file.read)
/** What personnel wants to know of him is asked on the page of his file. */
async function drawInvitation(token, { staff_id }) {
  const { list, parts = [], regions } = await call('site/archives/asked', {}, token)
  // Whoever has no line yet is asked for one.
  const answers = parts.map((one) => [one.part, one.list && !one.known.length ? [{}] : one.answers])
  await fileDraft.begin(`file ${staff_id}`, Object.fromEntries(answers), (answers) =>
    file.draw(parts, answers, { regions }),
  )
  const invitation = element('invitation')
  invitation.hidden = !list.length
  element('handed-in').hidden = true
  element('asked').textContent = list.map((one) => one.remind_list_cn).join('、')
  invitation.onsubmit = (event) => {
    event.preventDefault()
    void act(async () => {
      try {
        await handIn('site/archives/handIn', file.body(fileDraft.began()), token)
      } catch (error) {
        // Personnel may ask for something else since the page was opened.
        if (error.data?.field && !file.find(error.data)) await drawInvitation(token, { staff_id })
        throw Object.assign(error, { place: file.find(error.data) })
      }
      await fileDraft.forget()
      invitation.hidden = true
      element('handed-in').hidden = false
    })
  }
}

/** Lets him choose one of these, if there are any; what he has chosen stays. */
function offer(label, options) {
  label.hidden = !options.length
  const select = label.querySelector('select')
  const chosen = select.value
  select.replaceChildren(...options.map(([value, textContent]) => make('option', { value, textContent })))
  if (options.some(([value]) => String(value) === chosen)) select.value = chosen
}

/** What he has punched today, and the button for the next time. */
async function drawClock(token) {
  const today = await call('site/clocking/today', {}, token)
  const { date, group, plan, fault, take_remarks, places, shifts, slots, punches } = today
  element('clock-day').textContent = [date, group, plan, fault].filter(Boolean).join(' · ')
  const lines = slots.map(({ name, due, time, status }) => [
    `${name} ${due}`,
    time ? `${time} ${status}` : status,
  ])
  const others = punches.length ? [['打卡记录', punches.join('、')]] : []
  element('slots').replaceChildren(
    ...[...lines, ...others].flatMap(([name, value]) => [
      make('dt', { textContent: name }),
      make('dd', { textContent: value }),
    ]),
  )
  offer(
    element('places'),
    places.map((one) => [one.clock_in_mode_setting_id, one.clock_in_name]),
  )
  const ownShifts = shifts.map((one) => [one.shift_setting_id, one.shift_name])
  offer(element('shifts'), ownShifts.length ? [[0, '不选择'], ...ownShifts] : [])
  element('remarks').required = Boolean(take_remarks)
  element('remarks').placeholder = take_remarks ? '必填' : ''
  element('punch').disabled = Boolean(fault)
  element('punch').onclick = () =>
    act(async () => {
      const punch = {
        clock_in_mode_setting_id: element('place').value,
        shift_setting_id: element('shift').value,
        remarks: element('remarks').value,
      }
      await call('site/clocking/punch', punch, token)
      element('remarks').value = ''
      await drawClock(token)
    })
  element('clock').hidden = false
}

function close(name, why) {
  element('name').textContent = document.title = name
  element('why').textContent = why
  show('closed')
}

/** What it shows goes on with the clock, also in a window that is never closed. */
let following
function follow(draw) {
  clearInterval(following)
  following = draw && setInterval(() => document.hidden || draw().catch(() => {}), 60_000)
}

/** In a window of the desktop the code follows in a moment. */
const WAIT_MS = parent === window ? 0 : 5000
let waiting

async function open(query) {
  follow()
  clearTimeout(waiting)
  if (!query.tempCode) return void (waiting = setTimeout(show, WAIT_MS, 'closed'))
  const [page] = (query.targetPage ?? '').split('?')
  const name = PAGES[page] ?? '员工服务'
  // All others are the phone application's own.
  if (page !== CLOCK && page !== FILE) return close(name, '此页面属于手机应用，内置服务暂不提供。')
  try {
    const { staff, customer, 'X-Token': token } = await enter(query)
    element('target').textContent = document.title = name
    drawPerson(element('person'), staff, customer.customer_name)
    element('department').textContent = staff.depart_name || '未分配'
    element('post').textContent = staff.post_name || '未分配'
    element('entry').textContent = staff.entry_time
    await (page === FILE ? drawInvitation(token, staff) : drawClock(token))
    if (page === CLOCK) follow(() => drawClock(token))
    show('work')
  } catch (error) {
    close(name, error.message)
  }
}

const openAddress = () => open(Object.fromEntries(new URLSearchParams(location.hash.split('?')[1])))
addEventListener('hashchange', openAddress)
void openAddress()

/** The window around this page hands over the code, so that it stands in no address. */
addEventListener('message', ({ source, data }) => {
  if (source === parent && data?.type === 'entryCode')
    void open({ ...data, targetPage: location.hash.slice(1).split('?')[0] })
})
