/*
 * Checks the company directory on a small company with two top departments: walking down and up
 * the tree, searching by name, and the labels for a person's roles. The fixtures are built in the
 * shape of the loaded phone book, and the tests compare names in order, as the order is part of
 * the promise.
 */
import { describe, expect, it } from 'vitest'
import type { PhoneBookDepartment, PhoneBookEntry } from '@/core/api/account.ts'
import type { OrgMember, OrgNode } from '@/kit/organization/organization.ts'
import { openDirectory, rolesOf } from './directory.ts'

const person = (staff_id: number, real_name: string): PhoneBookEntry => ({
  staff_id,
  staff_account_id: 9000 + staff_id,
  real_name,
})
const department = (
  depart_id: number,
  depart_name: string,
  parent_id: number,
  PhoneBook: PhoneBookEntry[] = [],
  child: PhoneBookDepartment[] = [],
): PhoneBookDepartment => ({ depart_id, depart_name, parent_id, statistics: 1, child, PhoneBook })

/**
 * Listed under two departments below, to show that a search gives each person once.
 */
const wang = person(7, '王芳')
const front = department(4, '前端', 2, [person(8, '赵磊')])
const directory = openDirectory({
  department: [
    department(
      1,
      '星河',
      0,
      [person(5, 'Lei'), wang],
      [department(2, '研发', 1, [wang], [front]), department(3, '产品', 1)],
    ),
    department(9, '星河分部', 0, [person(10, '王远')]),
  ],
  not_in_department_staff_phone_nook: [person(6, '新人')],
})
const names = (nodes: readonly OrgNode[]) =>
  nodes.map((node) => (node.type === 'depart' ? node.depart_name : node.real_name))

describe('company directory', () => {
  it('walks from the company down, with who has no department first among its people', () => {
    expect(names(directory.within(directory.root!))).toEqual(['研发', '产品', '新人', 'Lei', '王芳'])
    const found = directory.department('4')!
    expect(names(directory.pathTo(found))).toEqual(['星河', '研发', '前端'])
    expect(names(directory.within(found))).toEqual(['赵磊'])
    expect(directory.department(404)).toBeUndefined()
  })

  // Case counts, and a name is not found by its romanised form. In the last row the wide space
  // inside the name is ignored.
  it.each([
    ['王', ['王芳', '王远']],
    ['星河', ['星河', '星河分部']],
    ['端', ['前端']],
    ['lei', []],
    ['Lei', ['Lei']],
    ['wang', []],
    ['王　芳', ['王芳']],
  ])('finds by a part of the name as it is written: %s', (text, expected) => {
    expect(names(directory.search(text))).toEqual(expected)
  })

  it('finds a person of two departments once, in the first of them', () => {
    const [found] = directory.search('王芳') as OrgMember[]
    // Department 1 comes before department 2 in the walk, so its entry is the one kept.
    expect(found!.parent_id).toBe(1)
  })

  it('tells what somebody is, in a fixed order', () => {
    const roles = (more: object) => rolesOf({ ...person(1, ''), ...more } as OrgMember)
    // Flags may be numbers or text, and the order of the labels is not that of the fields.
    expect(roles({ is_super_admin: '1', is_depart_head: 1, is_admin: 0, is_open_client: 1 })).toEqual([
      '主管',
      '超级管理员',
    ])
    expect(roles({ is_open_client: 0, transfer_status: 1 })).toEqual(['借调中', '未激活'])
    // A missing is_open_client is not taken for 0, so nobody is called inactive for want of data.
    expect(roles({})).toEqual([])
  })
})
