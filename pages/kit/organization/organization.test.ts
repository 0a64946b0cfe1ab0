/*
 * Checks how organisation trees are built and searched, and how places in them are chosen, mostly
 * against one small company. `fromPhoneBook` turns `book` into `tree` when the module loads, and
 * `find` walks that tree for a node by its shown name. The tests of flat and nested input build
 * small trees of their own. The choosing tests take their nodes from the same `tree`, so their ids
 * and parents follow from `book`. As `childrenOf` remembers its answers, tests share node objects,
 * and altering one would be felt in later tests.
 */
import { describe, expect, it } from 'vitest'
import type { PhoneBook, PhoneBookDepartment, PhoneBookEntry } from '@/core/api/account.ts'
import type { FriendEntry } from '@/core/api/people.ts'
import type { OrgNode } from './organization.ts'
import { answerNames, type ChosenPlaces, chosenInOrder, limitsOf, toggle } from './choice.ts'
import {
  findFirst,
  type FlatEntry,
  fromFlatList,
  fromNested,
  fromPhoneBook,
  pathTo,
  placeKey,
  searchIn,
  walk,
} from './tree.ts'

/**
 * The account id differs from the staff id, 9007 against 7, so a test notices when one is taken
 * for the other.
 */
const person = (staff_id: number, real_name: string, mobile = ''): PhoneBookEntry => ({
  staff_id,
  staff_account_id: 9000 + staff_id,
  real_name,
  mobile,
})
const department = (
  depart_id: number,
  depart_name: string,
  parent_id: number,
  people: PhoneBookEntry[] = [],
  child: PhoneBookDepartment[] = [],
): PhoneBookDepartment => ({
  depart_id,
  depart_name,
  parent_id,
  statistics: people.length,
  child,
  PhoneBook: people,
})

/**
 * Stands in departments 2 and 3 below, which gives the tests a person with two places.
 */
const wang = person(7, '王芳', '13800000007')
const book: PhoneBook = {
  department: [
    department(
      1,
      '星河',
      0,
      [person(5, '李 Lei')],
      [
        department(2, '研发', 1, [wang], [department(4, '前端', 2, [person(8, '赵磊')])]),
        department(3, '产品', 1, [wang]),
      ],
    ),
  ],
  not_in_department_staff_phone_nook: [person(6, '新人')],
}
const tree = fromPhoneBook(book)
const names = (nodes: Iterable<OrgNode>) =>
  [...nodes].map((node) => (node.type === 'depart' ? node.depart_name : node.real_name))
/**
 * Gives the first match in walking order, so 王芳 is the one in 研发 (parent 2), not the one in 产品.
 */
const find = (name: string) => [...walk(tree)].find((node) => names([node])[0] === name)!

describe('organisation tree', () => {
  it('holds departments before people, and those outside any department at the top', () => {
    // People outside any department come before the company's own, hence 新人 ahead of 李 Lei.
    expect(names(tree.childrenOf(tree.root!))).toEqual(['研发', '产品', '新人', '李 Lei'])
    // The walk goes down before it goes on: 前端, below 研发, precedes 产品.
    expect(names(walk(fromPhoneBook(book, { people: false })))).toEqual(['星河', '研发', '前端', '产品'])
  })

  it('gives a person in two departments two places', () => {
    const places = [...walk(tree)].filter((node) => node.type === 'member' && node.staff_id === 7)
    // The digits of department and person are joined: 2 and 7 give 27, 3 and 7 give 37.
    expect(places.map((node) => node.depart_id)).toEqual([27, 37])
    expect(new Set(places.map(placeKey)).size).toBe(2)
  })

  it('puts friends first, as people of a department of their own', () => {
    const friends = [
      { uid: 31, my_chat_id: 1, real_name: '老友', des: '', avatar: '', create_time: '' },
    ] as unknown as FriendEntry[]
    const own = fromPhoneBook(book, { friends })
    const [first] = own.childrenOf(own.root!)
    expect(first).toMatchObject({ depart_name: '我的好友', parent_id: 1, statistics: 1 })
    expect(own.childrenOf(first as never)).toMatchObject([
      { staff_id: 31, staff_account_id: 31, real_name: '老友' },
    ])
  })

  it('reads flat lists and nested nodes alike', () => {
    const flat: FlatEntry[] = [
      { type: 'depart', depart_id: -9, depart_name: '考勤组', parent_id: 0 },
      { type: 'member', staff_id: 7, depart_name: '王芳', parent_id: -9 },
    ]
    const [, child] = flat
    for (const own of [fromFlatList(flat), fromNested({ ...flat[0]!, children: [child!] })]) {
      expect(own.root).toMatchObject({ depart_id: -9 })
      expect(own.childrenOf(own.root!)).toMatchObject([
        { type: 'member', real_name: '王芳', depart_name: '考勤组', depart_id: -97 },
      ])
    }
  })

  it('shows people of no department below the company', () => {
    const flat: FlatEntry[] = [
      { type: 'depart', depart_id: 1, depart_name: '星河', parent_id: 0 },
      { type: 'depart', depart_id: 2, depart_name: '研发', parent_id: 1 },
      { type: 'member', staff_id: 7, depart_name: '王芳', parent_id: 2 },
      { type: 'member', staff_id: 6, depart_name: '新人', parent_id: 0 },
    ]
    const own = fromFlatList(flat)
    expect(names(own.childrenOf(own.root!))).toEqual(['研发', '新人'])
    expect(names(searchIn(own)('新人'))).toEqual(['新人'])
  })

  it('finds by part of a name, number or department, a person only once', () => {
    const search = searchIn(tree)
    expect(names(search('王'))).toEqual(['王芳'])
    expect(names(search('lei'))).toEqual(['李 Lei'])
    // The number is searched along with the name, so its last digits are enough.
    for (const written of ['0007', '王芳 ', '王　芳', '138 0000 0007'])
      expect(names(search(written))).toEqual(['王芳'])
    expect(names(search('端'))).toEqual(['前端'])
    expect(names(pathTo(tree, find('前端') as never))).toEqual(['星河', '研发', '前端'])
  })

  it('starts with the first place of whoever was chosen before', () => {
    // The order is that of the walk, not of the request: 王芳 in 研发 comes before department 3. Ids
    // match as text or number, and the unknown 404 is passed over.
    expect(findFirst(tree, ['3'], [7, 404]).map((node) => node.depart_id)).toEqual([27, 3])
  })
})

describe('choosing', () => {
  it('takes a department out when one of its people goes, and answers with departments first', () => {
    const choice: ChosenPlaces = new Map()
    for (const name of ['赵磊', '王芳', '研发']) toggle(choice, find(name), true)
    // Choosing a place again keeps its position, because a Map leaves an existing key where it is.
    toggle(choice, find('王芳'), true)
    expect(names(chosenInOrder(choice))).toEqual(['研发', '赵磊', '王芳'])
    // His parent is 2, so 研发 goes with him; 赵磊 belongs to 4 and stays.
    toggle(choice, find('王芳'), false)
    expect(names(chosenInOrder(choice))).toEqual(['赵磊'])
  })

  it('knows who can be chosen', () => {
    const can = (props: Parameters<typeof limitsOf>[0]) =>
      ['研发', '王芳', '赵磊'].filter((name) => !limitsOf(props).isDisabled(find(name)))
    expect(can({})).toEqual(['研发', '王芳', '赵磊'])
    expect(can({ type: 'pepos' })).toEqual(['王芳', '赵磊'])
    // Ids are compared as text, so the number 2 and the string 9007 both match.
    expect(can({ delList: { depart: [2], meber: ['9007'] } })).toEqual(['赵磊'])
    // `isRemove` limits people only, so 研发 can still be chosen.
    expect(can({ isRemove: true, idList: { meber: [8] } })).toEqual(['研发', '赵磊'])
    // Fixed are only those who are also in `idList`; 8 is not, so 赵磊 can be taken out.
    const fixed = limitsOf({ idList: { meber: [7] }, closableId: { meber: [7, 8] } })
    expect([fixed.isFixed(find('王芳')), fixed.isFixed(find('赵磊'))]).toEqual([true, false])
  })

  it.each([
    [{ id: 'xspr' }, { winId: 'xspr', pagesId: 'xspr' }],
    [{ id: 'xcsr' }, { winId: 'iniversalID', pagesId: 'xcsr' }],
    [
      { id: 'fqr', smc: true },
      { winId: 'iniversalID', pagesId: 'fqr' },
    ],
  ])('answers under the names that openers of %o know', (props, expected) => {
    expect(answerNames(props)).toEqual(expected)
  })
})
