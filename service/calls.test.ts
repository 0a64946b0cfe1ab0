import { afterEach, expect, it } from 'vitest'
import { openTestHouse, type TestHouse } from './testing.ts'

let house: TestHouse
afterEach(() => house.close())

const callsOf = ({ service }: TestHouse) => [...service.routes.values()]

it('keeps everybody without rights out of what personnel and attendance are run with', async () => {
  house = openTestHouse()
  const employee = house.as(3)
  const answered: string[] = []
  for (const { method, path } of callsOf(house)) {
    if (!/^desktop\/(hr|customer|excel|esign|statistics)\./.test(path)) continue
    const { code, msg } = await employee[method === 'GET' ? 'get' : 'post'](path)
    if (code !== 422 || msg !== '您没有该操作的权限') answered.push(path.replace('desktop/', ''))
  }
  // What everybody chooses from, asks for and has to do.
  expect(answered.sort()).toEqual([
    'hr.agencymatters/add',
    'hr.agencymatters/complete',
    'hr.agencymatters/delete',
    'hr.agencymatters/list',
    'hr.hrdepartment/add',
    'hr.staff/dropdown',
    'hr.staff/getapprovalheaderlist',
    'hr.staff/getdictionary',
    'hr.staffapproval/initiateapproval',
    'hr.staffemployee/getdepartmentlist',
  ])
})
