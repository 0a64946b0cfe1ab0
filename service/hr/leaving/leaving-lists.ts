/*
 * Answers three lists of resignations from one query form: those under way, those completed, and
 * all on record. Each call adds its fixed conditions to what was asked; `found` turns both into a
 * search of the store, and `listed` shapes the rows with `resignations.row`. The same rows go
 * either to the screen, one page with its drop-down choices, or into a workbook with all pages.
 */
import type { Input } from '../../approval/requests/request.ts'
import type { Member } from '../../frame.ts'
import { employeeQuery } from '../../ground/employees.ts'
import { type PagedRows, paging } from '../../ground/pages.ts'
import { writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { orDate, orNum, orText } from '../../input.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import type { Employees } from '../employees/employees.ts'
import type { Resignations } from './resignations.ts'

const query = {
  ...paging,
  ...employeeQuery,
  customer_contract_company_id: orNum(),
  job_id: orNum(),
  dimission_start_time: orDate,
  dimission_end_time: orDate,
  dimission_reason: orNum(),
  dimission_is_probation: orText(),
  is_black: orText(),
  is_export: orNum(),
}
type Query = Input<typeof query>

/** Who is leaving, who has left, and all who ever were about to; also as workbooks. */
export function leavingLists(
  { service, options, files }: House,
  { employees, resignations }: { employees: Employees; resignations: Resignations },
) {
  const { get } = service.for('resign_employee')
  const call = (name: string) => `desktop/hr.StaffDimission/${name}`

  function found(me: Member, asked: Query, where: object) {
    // The filters go two ways: company, job and blacklist mark are looked up among the employees
    // by `whose`, and the rest is matched against the resignation itself.
    const { customer_contract_company_id, job_id, dimission_is_probation, is_black, ...wanted } = asked
    const { dimission_start_time, dimission_end_time, is_export: _, ...rest } = wanted
    // '1' picks those who were on probation before, '0' the other three statuses. Any other answer
    // finds no entry, and '' is passed on below.
    const status = { 1: [PROBATION], 0: [0, REGULAR, LEAVING] }[dimission_is_probation]
    // `where` is spread after `rest`, so the fixed conditions of a list win over a field of the
    // same name in the request.
    return resignations.store.list(me, {
      ...rest,
      ...where,
      staff_id: employees.whose(me, { customer_contract_company_id, job_id, is_black }),
      dimission_reason: rest.dimission_reason || '',
      dimission_time: { from: dimission_start_time, to: dimission_end_time },
      status_before: status ?? '',
    })
  }
  type Row = ReturnType<typeof resignations.row>
  function listed(me: Member, asked: Query, where: object, title: string) {
    const rows = (query: Query) => {
      const page = found(me, query, where)
      return { ...page, data: page.data.map((one) => resignations.row(me, one)) } satisfies PagedRows<Row>
    }
    if (asked.is_export) {
      const all: Row[] = []
      // `last` starts at 1, so the first page is fetched in any case and then tells how many there
      // are. 1,200 rows take three rounds of 500, 500 and 200, whatever page was asked for.
      for (let page = 1, last = 1; page <= last; page++) {
        const part = rows({ ...asked, page, limit: 500 })
        all.push(...part.data)
        last = part.last_page
      }
      return files.made(me, () => writeSheet(title, COLUMNS, all))
    }
    return {
      list: rows(asked),
      open_black_list: 1,
      ...options.dropDown(
        me,
        'depart_list',
        'dimission_reason_list',
        'post_list',
        'job_list',
        'contract_company_list',
        'employee_type_list',
      ),
    }
  }
  const waitList = get(call('waitList'), query, (me, asked) =>
    listed(me, asked, { state: ['asked', 'leaving'] }, '待离职员工'),
  )
  // The status now is checked besides the departure, so who has been hired again drops out
  // although his record stays.
  const list = get(call('list'), query, (me, asked) =>
    listed(me, asked, { state: 'left', is_latest: 1, employee_status: [LEFT] }, '离职员工'),
  )
  // With no condition of its own, this list also has one row for each time that somebody left.
  const dimissionList = get(call('dimissionList'), query, (me, asked) => listed(me, asked, {}, '离职记录'))

  return { waitList, list, dimissionList }
}

/**
 * The order here is the order of the columns in the workbook, and all three lists share it. Values
 * are texts, so a yes or no has to be spelled out.
 */
const COLUMNS: { title: string; value(row: ReturnType<Resignations['row']>): string }[] = [
  { title: '姓名', value: (row) => row.real_name },
  { title: '手机号', value: (row) => row.mobile },
  { title: '身份证号', value: (row) => row.id_card },
  { title: '部门', value: (row) => row.depart_name },
  { title: '岗位', value: (row) => row.post_name },
  { title: '职务', value: (row) => row.job.job_name },
  { title: '员工类型', value: (row) => row.employee_type_cn },
  { title: '员工状态', value: (row) => row.employee_status_cn },
  { title: '入职日期', value: (row) => row.entry_time },
  { title: '司龄', value: (row) => row.si_ling },
  { title: '离职日期', value: (row) => row.dimission_time },
  { title: '是否试用期离职', value: (row) => (row.dimission_is_probation ? '是' : '否') },
  { title: '离职类型', value: (row) => row.dimission_reason_type_name },
  { title: '离职原因', value: (row) => row.dimission_reason_name },
  { title: '审批状态', value: (row) => row.approval_status_name },
  { title: '生效状态', value: (row) => row.effective_status_name },
  { title: '离职来源', value: (row) => row.dimission_from },
  { title: '离职备注', value: (row) => row.remarks },
  { title: '社保停办日期', value: (row) => row.social_security_end_date },
  { title: '公积金停办日期', value: (row) => row.provident_fund_end_date },
]
