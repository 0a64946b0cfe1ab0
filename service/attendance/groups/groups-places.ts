/*
 * Keeps the clock-in places as records and offers them to the desktop client. The fields given to
 * the records also validate the add call, so both follow the same rules. The list call adds the
 * departments' drop-down to what the records return.
 */
import { pipe, regex } from 'valibot'
import { refuse } from '../../frame.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, orNum, orText } from '../../input.ts'

/** The places at which people clock in with their phones. */
export function openClockPlaces(house: Pick<House, 'service' | 'people'>) {
  const places = records(house, 'clock_places', {
    id: 'clock_in_mode_setting_id',
    fields: {
      clock_in_method: orNum(1),
      clock_in_name: must('请输入地点名称'),
      depart_id: orNum(),
      clock_in_city: must('请输入城市'),
      /** In metres. */
      clock_in_range: orNum(),
      clock_in_address: must('请输入考勤地址'),
      /** Longitude and latitude. */
      clock_in_value: pipe(must('请选择拾取位置'), regex(/^-?\d+(\.\d+)?,-?\d+(\.\d+)?$/)),
    },
    search: ['clock_in_name'],
    // Both limits are allowed: 100 and 10000 pass, 99 is refused. The range is negated as a whole
    // so that NaN, which fails any comparison, is refused too.
    check({ clock_in_range }) {
      if (!(clock_in_range >= 100 && clock_in_range <= 10_000)) refuse('请输入考勤范围')
    },
  })
  return places
}
export type ClockPlaces = ReturnType<typeof openClockPlaces>

export function clockPlaceCalls({ service, options }: House, places: ClockPlaces) {
  const { get, post } = service.for('attendance_group')
  const base = 'desktop/customer.CustomerClockInModeSetting'
  // The client searches by clock_in_name, but the records take search_value, so it is renamed and
  // the rest of the query passes unchanged.
  const list = get(
    `${base}/list`,
    { ...places.query, clock_in_name: orText() },
    (me, { clock_in_name: search_value, ...query }) => ({
      ...places.list(me, { ...query, search_value }),
      depart: options.dropDown(me, 'depart_list').depart_list,
    }),
  )
  post(`${base}/add`, places.fields, places.add)

  return { list }
}
