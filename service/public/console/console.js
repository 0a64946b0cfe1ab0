/** The settings that the desktop leads to. */
const PLACES = {
  'workAttendance/basic/classes': '管理后台 · 考勤班次',
  'company/electronicSign/contract/contract': '管理后台 · 电子合同',
}

function draw() {
  // '#/company/electronicSign/contract/contract?id=3' becomes
  // 'company/electronicSign/contract/contract'; a place that PLACES lacks gets the general title.
  const place = location.hash.replace(/^#\/?/, '').split('?')[0]
  document.getElementById('place').textContent = document.title = PLACES[place] ?? '管理后台'
}

addEventListener('hashchange', draw)
draw()
