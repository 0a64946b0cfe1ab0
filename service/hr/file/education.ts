import type { Member } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orMade, orNum, orText } from '../../input.ts'
import { codeTitle, ifSaid, YES_NO } from '../employees/employee-fields.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import { inOrder, period } from './period.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** The kind of education that counts as somebody's highest. */
const HIGHEST = 37
const OTHER = 38
/** What nobody who tells of a school himself is asked. */
export const notAsked = { education_type: OTHER, full_time: '' }

/** Where employees have studied. Their files, and with them all lists, show the highest degree of it. */
export function openEducation(house: House, employees: Employees) {
  const schools = records(house, 'education', {
    id: 'staff_education_id',
    fields: {
      ...{ staff_id: num, custom: orMade },
      ...period,
      education_type: orNum(),
      school: must('请输入毕业院校'),
      major: orText(),
      education: orNum(),
      scholar: orNum(),
      full_time: ifSaid,
      remarks: orText(),
    },
    by: ['staff_id'],
    order: 'start_date DESC',
    check: inOrder,
    show: ({ education_type, education, scholar, full_time }) => ({
      education_type_cn: choiceTitle('学历情况', education_type),
      education_cn: choiceTitle('学历', education),
      scholar_cn: choiceTitle('学位', scholar),
      full_time_cn: codeTitle(YES_NO, full_time),
    }),
  })
  const highestOf = (known: ReturnType<typeof schools.all>) =>
    known.toSorted((a, b) => b.education - a.education)[0]

  /** What his file shows, by what stands among his schools. */
  function degreeOf(me: Reader, staff_id: number) {
    const known = schools.all(me, { staff_id })
    const one = known.find(({ education_type }) => education_type === HIGHEST) ?? highestOf(known)
    return {
      education: one?.education ?? 0,
      school: one?.school ?? '',
      education_major: one?.major ?? '',
      education_type: one?.education_type ?? 0,
      education_full_time: one?.full_time ?? '',
    }
  }

  /** His schools change. His file follows in what is another there now; a higher degree that he told of by itself stays. */
  function during(me: Reader, staff_id: number, change: () => void) {
    const before = degreeOf(me, staff_id)
    change()
    const { education: level } = employees.one(me, staff_id)
    const said = level === before.education ? 0 : level
    const [school, ...others] = schools.all(me, { staff_id })
    if (said && school && !school.education && !others.length)
      schools.change(me, { staff_education_id: school.staff_education_id, education: said })
    const now = degreeOf(me, staff_id)
    const changed = only(now, changedIn(now, before))
    employees.writeDown(me, staff_id, {
      ...changed,
      education: 'education' in changed ? Math.max(said, now.education) : level,
    })
  }

  /** The same while he tells of them himself. Then a degree above all that he had counts as his highest. */
  const duringHisOwn = (me: Reader, staff_id: number, change: () => void) =>
    during(me, staff_id, () => {
      const before = schools.all(me, { staff_id })
      change()
      const known = schools.all(me, { staff_id })
      const highest = highestOf(known)
      if (!highest || before.some((one) => one.education >= highest.education)) return
      for (const one of known) {
        const [from, education_type] = one === highest ? [OTHER, HIGHEST] : [HIGHEST, OTHER]
        if (one.education_type === from)
          schools.change(me, { staff_education_id: one.staff_education_id, education_type })
      }
    })

  /** His highest degree, where a list knows no more of it than his file does. */
  function addDegree(me: Reader, staff_id: number, degree: EmployeeChanges) {
    const { school, education_major, education_type, education_full_time, education: level } = degree
    if (!school || schools.all(me, { staff_id }).some((one) => one.school === school)) return
    schools.add(me, {
      ...{ staff_id, school, education: level ?? 0, major: education_major ?? '', scholar: 0 },
      ...{ education_type: education_type || HIGHEST, full_time: education_full_time ?? '' },
      ...{ start_date: '', end_date: '', remarks: '', custom: '' },
    })
  }

  return { schools, during, duringHisOwn, addDegree }
}
