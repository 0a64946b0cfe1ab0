import { call, drawPerson, element, show } from '/page.js'

/** Names of the pages that the desktop opens. */
const PAGES = {
  '/pages/attendance/home': '假勤应用',
  '/pages/attendance/statistics/staff/day': '考勤统计',
  '/subpkg/payslip/payslip': '加密工资条',
  '/pages/prove/prove': '开具证明',
  '/pages/growth_record/growth_record': '我的成长',
  '/pages/contract/contract': '我的合同',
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

async function open() {
  const query = Object.fromEntries(new URLSearchParams(location.hash.split('?')[1]))
  if (!query.tempCode) return show('closed')
  try {
    const { staff, customer } = await enter(query)
    const [page] = (query.targetPage ?? '').split('?')
    element('target').textContent = document.title = PAGES[page] ?? '员工服务'
    drawPerson(element('person'), staff, customer.customer_name)
    element('department').textContent = staff.depart_name || '未分配'
    element('post').textContent = staff.post_name || '未分配'
    element('entry').textContent = staff.entry_time
    show('work')
  } catch (error) {
    element('why').textContent = error.message
    show('closed')
  }
}

addEventListener('hashchange', open)
void open()
