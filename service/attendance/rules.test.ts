/*
 * Works on shifts, overtime rules and card replacement rules through their calls, and checks what
 * comes back or which message refuses the input. Each of the first three tests opens a house of
 * its own, so what one adds or deletes doesn't reach the others. The last one needs no house: it
 * hands a rule, a punch and a day straight to the functions of `card-rules.ts`.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { type CardRule, cardFault, cardRuleLines, countedFrom } from './card-rules.ts'

const SHIFTS = 'desktop/customer.customer_shift_setting'
const OVERTIME = 'desktop/customer.CustomerOvertimeRule'
const CARDS = 'desktop/customer.CustomerCardReplacementRule'
type Row = Record<string, unknown>
const infoOf = ({ data }: { data: unknown }) => (data as { info: Row }).info
const rowsOf = ({ data }: { data: unknown }) => (data as { data: Row[] }).data

it('keeps the shifts of a company, and its default one for good', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  // A department below another one, so that the list can be asked for by its parent further down.
  const inner = house.people.departments(1001).find(({ parent_id }) => parent_id)!
  const list = async (query = {}) => rowsOf(await personnel.get(`${SHIFTS}/list`, query))
  const [usual, early] = await list()
  expect([usual, early]).toMatchObject([
    { shift_name: '标准班', is_default: 1, rest_time_range: '12:00-13:00' },
    { shift_name: '早班', values_cn: ['当日 08:00 - 当日 16:00'] },
  ])
  // The closing type 2 puts 06:00 on the next day, which is why it is shown as 次日 06:00.
  const night = {
    shift_name: '夜班',
    shift_type: '值守',
    depart_id: inner.depart_id,
    values: JSON.stringify([{ work_time: '22:00', closing_type: 2, closing_time: '06:00' }]),
    open_rest_time: 1,
    rest_start_time: '01:00',
    rest_end_time: '02:00',
    clock_relax_on_m: 5,
  }
  await personnel.post(`${SHIFTS}/add`, night)
  const [added] = await list({ shift_name: '夜' })
  // Asked for the parent, the list also has the shifts of departments within it.
  expect(await list({ depart_id: inner.parent_id })).toContainEqual(added)
  const edit = async () =>
    infoOf(await personnel.get(`${SHIFTS}/edit`, { shift_setting_id: added!.shift_setting_id }))
  const loaded = await edit()
  // The form gets the name of the type beside its number, and the relaxed minutes once more in a
  // group of their own.
  expect(loaded).toMatchObject({
    values_cn: ['当日 22:00 - 次日 06:00'],
    shift_type_cn: '值守',
    relaxed_data: { clock_relax_on_m: 5 },
  })
  // A type goes back by its name, and is no second one.
  const again = { ...loaded, shift_name: '大夜班', shift_type: '值守', values: JSON.stringify(loaded.values) }
  expect((await personnel.post(`${SHIFTS}/edit`, again)).code).toBe(200)
  expect(await edit()).toMatchObject({ ...loaded, shift_name: '大夜班' })

  // Each change is laid over a shift that was accepted above, so the message can come from nothing
  // else. Empty and null hours are both refused, whereas hours left out, as in `night`, count as a
  // whole day.
  for (const [change, msg] of [
    [{ shift_name: ' ' }, '请输入班次名称'],
    [{ depart_id: 1 }, '请选择所属组织'],
    [{ show_clock_in_period: 1 }, '打卡时段开启后，打卡时段必选'],
    [{ shift_hours: '' }, '请输入班次工时'],
    [{ shift_hours: null }, '请输入班次工时'],
  ] as const)
    expect((await personnel.post(`${SHIFTS}/add`, { ...night, ...change })).msg).toBe(msg)

  // Three outcomes in turn: the default shift stays for good, one that a group works by stays as
  // long as it does, and one that nobody uses goes.
  const remove = ({ shift_setting_id }: Row) => personnel.post(`${SHIFTS}/delete`, { shift_setting_id })
  expect((await remove(usual!)).msg).toBe('默认班次不能删除')
  expect((await remove(early!)).msg).toBe('该班次正在被“客服排班组”使用，无法删除')
  expect((await remove(added!)).code).toBe(200)
  expect(await list({ shift_name: '夜' })).toEqual([])
})

it('keeps what counts as overtime on each kind of day', async () => {
  const personnel = openTestHouse().as(5)
  const [usual] = rowsOf(await personnel.get(`${OVERTIME}/list`))
  expect(usual!.rule_content).toHaveLength(3)
  const { overtime_rule_id: used } = usual!
  expect(infoOf(await personnel.get(`${OVERTIME}/edit`, { overtime_rule_id: used }))).toMatchObject({
    suit_range_cn: expect.arrayContaining(['总部考勤组', '客服排班组']) as string[],
  })
  // One entry for each kind of day: 1 is a working day, 2 a day of rest, 3 a holiday. Neither a
  // fee nor hours are given, so the 10 yuan and the 8 hours expected below are what the service
  // fills in.
  const value = [1, 2, 3].map((overtime_mode) => ({ overtime_mode, overtime_change: 2, total_less: 45 }))
  // Index 1 holds mode 2, so it is the day of rest on which overtime is forbidden.
  value[1] = { ...value[1]!, ...{ is_allow_overtime: 0 } }
  const rule = { overtime_name: '车间', value: JSON.stringify(value) }
  const { overtime_rule_id } = (await personnel.post(`${OVERTIME}/add`, rule)).data as Row
  expect(rowsOf(await personnel.get(`${OVERTIME}/list`, { overtime_name: '车' }))).toMatchObject([
    {
      overtime_rule_id,
      rule_content: [
        '工作日：按审批时长计算，按每小时10元计为加班费（不计入工资条）',
        '休息日：不允许加班',
        '节假日：按审批时长计算，按每小时10元计为加班费（不计入工资条）',
      ],
    },
  ])
  // With a mode, the form gets the fields of that kind of day at the top level, next to the name
  // of the rule.
  const mode = async (overtime_mode: number) =>
    infoOf(await personnel.get(`${OVERTIME}/edit`, { overtime_rule_id, overtime_mode }))
  expect([await mode(1), await mode(2)]).toMatchObject([
    { overtime_name: '车间', is_allow_overtime: 1, total_less: 45, hour: 8 },
    { is_allow_overtime: 0 },
  ])
  // A fee of -1 on each kind of day has to be refused, whatever else the rule says.
  const below = JSON.stringify(value.map((one) => ({ ...one, overtime_change_value_fee: -1 })))
  expect((await personnel.post(`${OVERTIME}/add`, { ...rule, value: below })).msg).toBe('加班费不能小于0')
})

it('keeps how people may make up for missed punches', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { data } = await personnel.get(`${CARDS}/add`)
  expect(data).toMatchObject({ card_replacement_type: { 1: '上班缺卡' } })
  const rule = {
    card_replacement_name: '严格',
    allow_card_replacement: 1,
    card_replacement_number: 1,
    card_replacement_time: 3,
    card_replacement_type: '1,9',
    card_replacement_limit: '',
  }
  const { card_replacement_rule_id } = (await personnel.post(`${CARDS}/add`, rule)).data as Row
  // Of the types '1,9' only 1 comes back, as 9 is none that the service knows, and the first day
  // of the month is filled in as the day from which the count starts.
  expect(infoOf(await personnel.get(`${CARDS}/edit`, { card_replacement_rule_id }))).toMatchObject({
    starting_day: 1,
    card_replacement_type: '1',
    rule_content: ['每月可提交1次补卡，每月1日起算', '可申请过去3天内的补卡', '补卡类型：上班缺卡'],
  })
  // Whoever lacks the permission is refused even the list.
  expect((await house.as(3).get(`${CARDS}/list`)).msg).toBe('您没有该操作的权限')
})

it('lets people make up for the punches that their rule means', () => {
  const rule: CardRule = {
    allow_card_replacement: 1,
    card_replacement_number: 3,
    starting_day: 26,
    card_replacement_time: 3,
    card_replacement_time_type: 1,
    card_replacement_type: '1,2',
    card_replacement_limit: '',
  }
  // A Sunday, three days before the day on which `fault` asks.
  const punch = { time: '2026-03-08 09:00:00', isLeaving: false, isFreeDay: true }
  expect(cardRuleLines({ ...rule, card_replacement_type: '' })).toEqual(['不允许补卡'])
  // Today is 11 March for all of these. With 3 days allowed, 8 March can still be made up for and
  // 7 March can't; with time type 2, the same 3 reaches back at least to 18 February, 21 days
  // before.
  const fault = (change: Partial<CardRule>, other = {}) =>
    cardFault({ ...rule, ...change }, { ...punch, ...other }, '2026-03-11')
  expect([
    fault({}),
    fault({}, { time: '2026-03-07 18:00:00' }),
    fault({ card_replacement_time_type: 2 }, { time: '2026-02-18 18:00:00' }),
    fault({ card_replacement_type: '2' }),
    fault({ card_replacement_type: '2' }, { isLeaving: true }),
    fault({ card_replacement_limit: '2' }),
    fault({ allow_card_replacement: 0 }),
  ]).toEqual([
    undefined,
    '只能补过去3天内的卡',
    undefined,
    '不允许补上班缺卡',
    undefined,
    '休息日不可补卡',
    '您的考勤组不允许补卡',
  ])
  // The count starts anew on the 26th: on 25 March it still runs from 26 February, and a day later
  // from that very day.
  expect(['2026-03-25', '2026-03-26'].map((today) => countedFrom(rule, today))).toEqual([
    '2026-02-26',
    '2026-03-26',
  ])
})
