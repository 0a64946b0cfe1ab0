/*
 * Compares dictionaries, drop-downs and audiences with fixed values, using a new test house
 * wherever companies and people matter. The dictionaries need no house and are checked straight
 * from their functions. Audiences are checked from two sides: `audienceOf` collects the people a
 * rule means, `isMeant` decides for one person, and both have to agree.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { audienceOf, isMeant } from './audience.ts'
import { choiceTitle, dictionaries, dictionary, type DictionaryTitle } from './dictionaries.ts'

it('keeps dictionaries where screens look for them, each choice with a number of its own', () => {
  const all = dictionaries()
  // A place is the index in the array that `dictionaries` gives, counted from 0, so a new
  // dictionary put in between fails here.
  const places: [number, DictionaryTitle][] = [
    [9, '员工类型'],
    [10, '员工状态'],
    [12, '试用时间'],
    [17, '合同类型'],
    [18, '合同期限'],
    [19, '合同状态'],
    [22, '离职原因'],
    [23, '调薪原因'],
  ]
  for (const [place, title] of places) expect(all[place]!.title).toBe(title)
  const titles = new Map<number, string>()
  // Documents are numbered by themselves, as registrations and the tax office have them.
  const counted = all.filter(({ title }) => title !== '证件类型')
  // The first title seen for a number stays: if 52 stood under 员工状态 and again under another title,
  // the map would still give 员工状态, and the comparison with the other title would fail.
  for (const { id, title } of counted.flatMap(({ dictionary: choices }) =>
    choices.flatMap((one) => [one, ...(one.dictionary ?? [])]),
  ))
    expect(titles.set(id, titles.get(id) ?? title).get(id)).toBe(title)
  expect(dictionary('员工状态').map((one) => one.id)).toEqual([52, 53, 54, 55])
  expect(choiceTitle('离职原因', 241)).toBe('个人发展')
})

it('offers departments, posts and what else there is to choose from, each company its own', async () => {
  const house = openTestHouse()
  const [boss, other] = [house.as(1), house.as(41)]
  const add = (company_name: string) =>
    boss.post('desktop/customer.CustomerContractCompany/add', { company_name })
  expect((await add('松涛智能苏州分公司')).code).toBe(200)
  const lists = async (who: typeof boss) => (await who.get('desktop/hr.Staff/dropDown', { method: 1 })).data
  // `arrayContaining` lets a list hold more, but the plain array of contract companies has to
  // match in length and order: the company's own name, then the one just added.
  expect(await lists(boss)).toMatchObject({
    depart_list: expect.arrayContaining([
      expect.objectContaining({ depart_name: '软件开发部', type: 'depart' }),
    ]),
    post_list: expect.arrayContaining([expect.objectContaining({ post_name: '测试工程师' })]),
    job_list: expect.arrayContaining([expect.objectContaining({ job_name: '主管' })]),
    contract_company_list: [{ company_name: '松涛智能科技有限公司' }, { company_name: '松涛智能苏州分公司' }],
  })
  expect(await lists(other)).toMatchObject({
    contract_company_list: [{ company_name: '晴川文化传播有限公司' }],
  })
})

it('knows who is meant, also of those who come later', () => {
  const { people, as } = openTestHouse()
  const departs = people.departments(1001).filter((one) => one.depart_name === '研发中心')
  // Only 研发中心 is given, so finding 测试部 shows that departments below count too. Whoever is named in
  // `staff` has to come out once, even if his department is meant as well.
  const rule = {
    all: 0,
    departs: departs.map((one) => one.depart_id),
    staff: [as(5).staff_id, as(3).staff_id],
  }
  const meant = audienceOf(people, 1001, rule)
  expect(meant.map((one) => one.depart_name)).toContain('测试部')
  expect(meant.filter((one) => one.staff_id === as(3).staff_id)).toHaveLength(1)
  for (const one of people.colleagues(1001))
    expect(isMeant(people, one, rule)).toBe(meant.some((it) => it.staff_id === one.staff_id))
  expect(audienceOf(people, 1001, { ...rule, all: 1 })).toHaveLength(people.colleagues(1001).length)
  // Another company's people are never meant.
  expect(audienceOf(people, 1001, { all: 0, departs: [], staff: [as(41).staff_id] })).toEqual([])
})

it('counts who is in no department yet among the people of the company itself, and nowhere else', () => {
  const { people, as } = openTestHouse()
  for (const one of [as(3), as(42)]) people.changeStaff(one.staff_id, { depart_id: 0 })
  // Relies on `departments` giving the company itself first and a department below it second.
  const [company, below] = people.departments(1001)
  for (const [place, customer_id, isHis] of [
    [company!, 1001, true],
    [below!, 1001, false],
    [people.root(1002)!, 1002, false],
  ] as const) {
    const rule = { all: 0, departs: [place.depart_id], staff: [] }
    const meant = audienceOf(people, customer_id, rule).map((one) => one.staff_id)
    expect(meant.includes(as(3).staff_id)).toBe(isHis)
    expect(isMeant(people, people.staff(as(3).staff_id)!, rule)).toBe(isHis)
  }
  // With `deep`, people without a department are included; without it they are not.
  const inCompany = people.membersOf(company!.depart_id, { deep: true })
  expect(inCompany).toEqual(people.colleagues(1001))
  expect(people.membersOf(company!.depart_id)).not.toContainEqual(people.staff(as(3).staff_id))
})
