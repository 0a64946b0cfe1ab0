/*
 * Makes up a plausible past for an employee from the few fields his file has: a former job, his
 * studies, a relative to call and the training at entry. Each list holds one record, or none where
 * the fields it rests on are missing. The day he finished his studies is worked out first from the
 * year of birth, and both the studies and the former job are counted from it.
 */
import { addMonths, isDay } from '../../ground/days.ts'
import type { Employee } from '../employees/employees.ts'

const FIRMS = ['云帆信息技术有限公司', '远山商贸有限公司', '晨曦咨询有限公司', '海岸线传媒有限公司']
/**
 * An education without an entry here, such as 404, gets 411 further down.
 */
const SCHOLARS: Record<number, number> = { 405: 412, 406: 413, 407: 414 }

/** What the personnel department knows of somebody from before his first day, as far as his file tells it. */
export function firstBackground(employee: Employee) {
  const { staff_id, birth, entry_time, education, school, education_major: major } = employee
  const about = { staff_id, custom: '' }
  // An empty birthday gives year 0 and a useless date below, so isDay(birth) is asked before a
  // record uses it.
  const [year = 0] = birth.split('-').map(Number)
  const isGraduate = education === 406
  // Born in 1998 with education 405, he finished on 2020-06-30; with 406 it is 2023-06-30.
  const finished = `${year + (isGraduate ? 25 : 22)}-06-30`
  // Whoever came right after his studies had no job before.
  const worked = isDay(birth) && addMonths(finished, 12) < entry_time
  // Taken by remainder, so the same person gets the same firm at each call: staff_id 1001 leaves
  // 1, the second one.
  const firm = FIRMS[staff_id % FIRMS.length]!
  // Studies start on the first of September: 2020-06-30 less 48 months is 2016-06-30, and 63 days
  // later is 2016-09-01.
  return {
    jobs: worked
      ? [
          {
            ...about,
            work_unit: firm,
            job: employee.post_name,
            start_date: addMonths(finished, 0, 1),
            end_date: addMonths(entry_time, 0, -15),
            is_so_far: 0,
            witness: '',
            witness_phone: '',
            quit_reason: '个人发展',
            quit_amount: '',
            remarks: '',
            duty: '完成部门安排的工作',
            achievements: '',
            skill: '',
            honor: '',
          },
        ]
      : [],
    education:
      school && isDay(birth)
        ? [
            {
              ...about,
              education_type: 37,
              school,
              major,
              education,
              scholar: SCHOLARS[education] ?? 411,
              full_time: employee.education_full_time,
              start_date: addMonths(finished, isGraduate ? -36 : education === 404 ? -36 : -48, 63),
              end_date: finished,
              remarks: '',
            },
          ]
        : [],
    family: employee.urgent_contact_number
      ? [
          {
            ...about,
            full_name: employee.urgent_contact,
            self_relation_id: employee.urgent_relation === '配偶' ? 423 : 421,
            work_unit: '',
            take_office: '',
            telephone: employee.urgent_contact_number,
          },
        ]
      : [],
    training: isDay(entry_time)
      ? [
          {
            ...about,
            training_name: '新员工入职培训',
            training_unit: '人事行政部',
            start_date: entry_time,
            end_date: addMonths(entry_time, 0, 2),
            training_hours: '16',
            training_score: '',
            training_certificate_name: '',
            remarks: '',
          },
        ]
      : [],
  }
}
