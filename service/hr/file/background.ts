import type { ObjectEntries } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orDate, orMade, orNum, orText } from '../../input.ts'
import type { ToldLists } from '../entry/candidate-fields.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import { type FileChange, fileChange } from './file-change.ts'
import { logged } from './file-log.ts'
import { firstBackground } from './first-background.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

const about = { staff_id: num, custom: orMade }
const period = { start_date: orDate, end_date: orDate }
const inOrder = ({ start_date, end_date }: { start_date: string; end_date: string }) =>
  void (start_date && end_date && start_date > end_date && refuse('开始时间不能大于结束时间'))
/** The kind of education that counts as somebody's highest. */
const HIGHEST = 37
const OTHER_EDUCATION = 38
const noDuties = { duty: '', achievements: '', skill: '', honor: '' }

interface Store {
  fields: ObjectEntries
  one(me: Reader, id: number): { staff_id: number }
  find(me: Reader, id: number): { staff_id: number } | undefined
  add(me: Reader, record: never): unknown
  change(me: Reader, record: never): void
  remove(me: Reader, chosen: never): void
}

/** What an employee brings with him: former jobs, education, family and training, and what he can do. */
export function openBackground(house: House, employees: Employees) {
  const { service, people } = house
  const jobs = records(house, 'former_jobs', {
    id: 'staff_work_id',
    fields: {
      ...about,
      ...period,
      work_unit: must('请输入工作单位'),
      job: orText(),
      /** 1 while it lasts. */
      is_so_far: orNum(),
      witness: orText(),
      witness_phone: orText(),
      quit_reason: orText(),
      quit_amount: orText(),
      remarks: orText(),
      duty: orText(),
      achievements: orText(),
      skill: orText(),
      honor: orText(),
    },
    by: ['staff_id'],
    order: 'start_date DESC',
    check: inOrder,
  })
  const education = records(house, 'education', {
    id: 'staff_education_id',
    fields: {
      ...about,
      ...period,
      education_type: orNum(),
      school: must('请输入毕业院校'),
      major: orText(),
      education: orNum(),
      scholar: orNum(),
      full_time: orNum(),
      remarks: orText(),
    },
    by: ['staff_id'],
    order: 'start_date DESC',
    check: inOrder,
    show: ({ education_type, education, scholar, full_time }) => ({
      education_type_cn: choiceTitle('学历情况', education_type),
      education_cn: choiceTitle('学历', education),
      scholar_cn: choiceTitle('学位', scholar),
      full_time_cn: full_time ? '是' : '否',
    }),
  })
  const family = records(house, 'family_members', {
    id: 'staff_family_id',
    fields: {
      ...about,
      full_name: must('请输入姓名'),
      self_relation_id: orNum(),
      work_unit: orText(),
      take_office: orText(),
      telephone: orText(),
    },
    by: ['staff_id'],
    order: 'create_time',
  })
  const training = records(house, 'training', {
    id: 'staff_training_id',
    fields: {
      ...about,
      ...period,
      training_name: must('请输入培训名称'),
      training_unit: orText(),
      training_hours: orText(),
      training_score: orText(),
      training_certificate_name: orText(),
      remarks: orText(),
    },
    by: ['staff_id'],
    order: 'start_date DESC',
    check: inOrder,
  })

  const certificates = records(house, 'continuing_education', {
    id: 'continue_education_id',
    fields: {
      staff_id: num,
      cert_name: must('请输入证书名称'),
      cert_level: orText(),
      professional_title: orText(),
    },
    by: ['staff_id'],
  })
  const evaluations = records(house, 'self_evaluations', {
    id: 'self_evaluation_id',
    fields: {
      staff_id: num,
      character: must('请输入性格特点'),
      specialty: orText(),
      learning_ability: orText(),
      working_ability: orText(),
      adapt_ability: orText(),
    },
    by: ['staff_id'],
  })
  employees.keeps(jobs, education, family, training, certificates, evaluations)

  const { get, post } = service.for('staff_roster')
  const certificate = (name: string) => `desktop/hr.StaffContinueEducation/${name}`
  get(certificate('list'), { staff_id: num }, (me, of) => ({ list: certificates.all(me, of) }))
  const { add, change, remove } = logged(employees.log, '继续教育', 'continue_education_id', certificates)
  post(certificate('add'), certificates.fields, add)
  post(certificate('edit'), certificates.changes, change)
  get(certificate('delete'), certificates.chosen, remove)
  get('desktop/hr.StaffSelfEvaluation/info', { staff_id: num }, (me, of) => ({
    info: evaluations.all(me, of)[0] ?? null,
  }))
  post('desktop/hr.StaffSelfEvaluation/edit', evaluations.fields, (me, evaluation) => {
    const [known] = evaluations.all(me, { staff_id: evaluation.staff_id })
    if (known) evaluations.change(me, { ...evaluation, self_evaluation_id: known.self_evaluation_id })
    else evaluations.add(me, evaluation)
    employees.log.note(me, evaluation.staff_id, '更新了自我评价')
  })

  service.steps('background', [
    () =>
      people.everybody().forEach((staff) => {
        const employee = employees.find(staff, staff.staff_id)
        if (!employee) return
        const first = firstBackground(employee)
        first.jobs.forEach((one) => jobs.add(staff, one))
        first.education.forEach((one) => education.add(staff, one))
        first.family.forEach((one) => family.add(staff, one))
        first.training.forEach((one) => training.add(staff, one))
      }),
    // They lay among the certificates that the company issues.
    `INSERT INTO continuing_education (customer_id, create_time, update_time, data)
       SELECT customer_id, create_time, update_time, data FROM certificates
       WHERE data ->> 'cert_name' IS NOT NULL ORDER BY id;
     DELETE FROM certificates WHERE data ->> 'cert_name' IS NOT NULL`,
  ])

  /** Lists show the highest degree of each employee. */
  function followEducation(me: Reader, staff_id: number) {
    const known = education.all(me, { staff_id })
    const highest =
      known.find((one) => one.education_type === HIGHEST) ??
      known.toSorted((a, b) => b.education - a.education)[0]
    employees.follow(me, staff_id, {
      education: highest?.education ?? 0,
      school: highest?.school ?? '',
      education_major: highest?.major ?? '',
      education_type: highest?.education_type ?? 0,
      education_full_time: highest?.full_time ?? 0,
    })
  }

  /** One record is saved at a time; without a number it is new. */
  function ways(
    title: string,
    id: string,
    store: Store,
    then?: typeof followEducation,
  ): [save: FileChange, remove: FileChange] {
    const own = (me: Reader, staff_id: number, number: number) =>
      store.one(me, number).staff_id === staff_id || refuse('记录不存在或已被删除')
    const kept = logged(employees.log, title, id, store)
    return [
      fileChange({ ...store.fields, [id]: orNum() }, (me, staff_id, { [id]: known, ...record }) => {
        if (known && own(me, staff_id, known as number)) kept.change(me, { ...record, [id]: known } as never)
        else kept.add(me, { ...record, staff_id } as never)
        then?.(me, staff_id)
      }),
      fileChange({ [id]: num }, (me, staff_id, { [id]: known }) => {
        own(me, staff_id, known!)
        kept.remove(me, { [id]: [known] } as never)
        then?.(me, staff_id)
      }),
    ]
  }
  const [saveJob, removeJob] = ways('工作经历', 'staff_work_id', jobs)
  const [saveEducation, removeEducation] = ways('教育经历', 'staff_education_id', education, followEducation)
  const [saveFamily, removeFamily] = ways('家庭背景', 'staff_family_id', family)
  const [saveTraining, removeTraining] = ways('培训经历', 'staff_training_id', training)

  /** A line that stands there already is put right, any other is new. */
  function put(
    me: Reader,
    staff_id: number,
    [id, store]: [id: string, store: Store & { all(me: Reader, whose: { staff_id: number }): object[] }],
    by: readonly string[],
    line: Record<string, unknown>,
    fresh: object = {},
  ) {
    const rows = store.all(me, { staff_id }) as Record<string, unknown>[]
    const known = rows.find((one) => by.every((name) => one[name] === line[name]))
    if (known) store.change(me, { ...line, [id]: known[id] } as never)
    else store.add(me, { ...fresh, ...line, staff_id } as never)
  }

  const relations = dictionary('关系(家人)')
  /** What his file knows, as he would write it down himself. */
  const asTold = (me: Reader, staff_id: number) => ({
    staffEducation: education.all(me, { staff_id }),
    staffWork: jobs.all(me, { staff_id }).map((one) => ({ ...one, is_long: one.is_so_far })),
    staffFamily: family.all(me, { staff_id }).map((one) => ({
      ...one,
      self_relation: relations.find(({ id }) => id === one.self_relation_id)?.title ?? '',
    })),
    staffTraining: training.all(me, { staff_id }),
  })

  /** What somebody brings along on his first day, as he wrote it down before. */
  function begin(me: Reader, staff_id: number, told: ToldLists) {
    const known = education.all(me, { staff_id })
    const highest = Math.max(...told.staffEducation.map((one) => one.education))
    const isHigher = known.every((one) => one.education < highest)
    if (isHigher)
      for (const { education_type, staff_education_id } of known)
        if (education_type === HIGHEST)
          education.change(me, { staff_education_id, education_type: OTHER_EDUCATION })
    for (const one of told.staffEducation)
      put(me, staff_id, ['staff_education_id', education], ['school', 'education'], one, {
        education_type: isHigher && one.education === highest ? HIGHEST : OTHER_EDUCATION,
        full_time: 0,
      })
    for (const one of told.staffWork) {
      const job = { ...one, is_so_far: one.is_long }
      put(me, staff_id, ['staff_work_id', jobs], ['work_unit', 'start_date'], job, noDuties)
    }
    for (const one of told.staffFamily) {
      const known = relations.find(({ title }) => title === one.self_relation) ?? relations.at(-1)!
      const member = { ...one, self_relation_id: known.id }
      put(me, staff_id, ['staff_family_id', family], ['full_name'], member)
    }
    for (const one of told.staffTraining)
      put(me, staff_id, ['staff_training_id', training], ['training_name', 'start_date'], one)
    if (told.staffEducation.length) followEducation(me, staff_id)
  }

  /** His highest degree, where a list knows no more of it than his file does. */
  function studied(me: Reader, staff_id: number, degree: EmployeeChanges) {
    const { school, education_major, education_type, education_full_time, education: level } = degree
    if (!school || education.all(me, { staff_id }).some((one) => one.school === school)) return
    education.add(me, {
      ...{ staff_id, school, education: level ?? 0, major: education_major ?? '', scholar: 0 },
      ...{ education_type: education_type || HIGHEST, full_time: education_full_time ?? 0 },
      ...{ start_date: '', end_date: '', remarks: '', custom: '' },
    })
  }

  return {
    begin,
    asTold,
    studied,
    of: (me: Reader, staff_id: number) => ({
      staffWork: jobs.all(me, { staff_id }),
      staffEducation: education.all(me, { staff_id }),
      staffFamily: family.all(me, { staff_id }),
      staffTraining: training.all(me, { staff_id }),
    }),
    /** By the numbers that callers know them by. */
    changes: {
      5: saveJob,
      6: saveEducation,
      7: saveFamily,
      8: saveTraining,
      14: removeJob,
      15: removeEducation,
      16: removeFamily,
      17: removeTraining,
    },
    certificates,
    evaluations,
  }
}
export type Background = ReturnType<typeof openBackground>
