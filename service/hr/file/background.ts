/*
 * Keeps what an employee brings with him as rows in six stores, tied to him by staff_id. Rows of
 * the four lists in `changes` are written in two ways. Callers save or remove one row at a time
 * through the pairs that `ways` builds, which check that the row belongs to the employee named.
 * What he wrote himself comes through `begin`, which hands each line to `put`, and `put` decides
 * whether it changes a row or adds one. In both ways education runs inside wrappers that
 * `openEducation` supplies. Certificates and self-evaluations have calls of their own.
 */
import type { ObjectEntries } from 'valibot'
import { type Member, refuse } from '../../frame.ts'
import { dictionary } from '../../ground/dictionaries.ts'
import { only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { must, num, orMade, orNum, orText } from '../../input.ts'
import { type Brought, isSameLine, type ToldLists } from '../entry/candidate-fields.ts'
import { type Employees, isFilled } from '../employees/employees.ts'
import { notAsked, openEducation } from './education.ts'
import { type FileChange, fileChange } from './file-change.ts'
import { logged } from './file-log.ts'
import { firstBackground } from './first-background.ts'
import { inOrder, period } from './period.ts'

/**
 * Just these two are asked of whoever acts, so that a person from `people` can stand in for a
 * signed-in member, as in the first step of 'background' below.
 */
type Reader = Pick<Member, 'staff_id' | 'customer_id'>

const about = { staff_id: num, custom: orMade }
const noDuties = { duty: '', achievements: '', skill: '', honor: '' }

/** The line that he was shown when he wrote it, and the names of what he has changed there. */
interface Origin {
  /**
   * The number of the row that was shown; without it the line is matched by its content.
   */
  of?: number
  /**
   * With `of` set and nothing named here, the line was shown and left alone, and `put` passes over
   * it.
   */
  wrote?: string[]
}
type Told = { [part in keyof ToldLists]: (ToldLists[part][0] & Origin)[] }
/** What he is asked for otherwise than files have it. */
const INSTEAD: Record<string, string> = { is_long: 'is_so_far', self_relation: 'self_relation_id' }

/**
 * As much of a record store as `ways` and `put` need. Records are typed `never` so that stores
 * with different fields all fit; the price is a cast at each call that writes.
 */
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
  const education = openEducation(house, employees)
  const { schools } = education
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
  employees.keeps(jobs, schools, family, training, certificates, evaluations)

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
  // Saving works without a number: the first save adds the row, and each later one finds it by
  // staff_id and changes it, so saving twice doesn't leave two evaluations.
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
        // People who have no employee record get no background.
        if (!employee) return
        const first = firstBackground(employee)
        first.jobs.forEach((one) => jobs.add(staff, one))
        first.education.forEach((one) => schools.add(staff, one))
        first.family.forEach((one) => family.add(staff, one))
        first.training.forEach((one) => training.add(staff, one))
      }),
    // They lay among the certificates that the company issues.
    `INSERT INTO continuing_education (customer_id, create_time, update_time, data)
       SELECT customer_id, create_time, update_time, data FROM certificates
       WHERE data ->> 'cert_name' IS NOT NULL ORDER BY id;
     DELETE FROM certificates WHERE data ->> 'cert_name' IS NOT NULL`,
    // Nobody has studied in his spare time who hasn't said where.
    `UPDATE employee_files SET data = json_set(data, '$.education_full_time', '')
     WHERE data ->> 'education_full_time' = 0 AND data ->> 'school' = ''`,
  ])

  /** One record is saved at a time; without a number it is new. */
  function ways(
    title: string,
    id: string,
    store: Store,
    during: typeof education.during = (_, __, change) => change(),
  ): [save: FileChange, remove: FileChange] {
    // The number of the row and the staff_id both come from the caller, so they are compared here.
    // Otherwise a change to one employee's file could reach a row of another. It gives true when
    // they fit, which lets it stand within a condition.
    const own = (me: Reader, staff_id: number, number: number) =>
      store.one(me, number).staff_id === staff_id || refuse('记录不存在或已被删除')
    const kept = logged(employees.log, title, id, store)
    // The number is asked for beside the store's own fields and may be missing. It is taken out of
    // `record` here, since a new row has none to give.
    const save = fileChange(
      { ...store.fields, [id]: orNum() },
      (me, staff_id, { [id]: known, ...record }) => {
        during(me, staff_id, () => {
          // Nothing or 0 as the number leads to a new row. Any other number has to pass `own`
          // first; a wrong one is refused and never turns into an added row.
          if (known && own(me, staff_id, known as number))
            kept.change(me, { ...record, [id]: known } as never)
          else kept.add(me, { ...record, staff_id } as never)
        })
      },
    )
    return [
      {
        ...save,
        run: (me, staff_id, given, files) =>
          save.run(me, staff_id, given, files, store.find(me, Number(given[id] ?? 0))),
      },
      fileChange({ [id]: num }, (me, staff_id, { [id]: known }) => {
        // Ownership is settled before `during` begins, so a refused removal doesn't enter the
        // wrapper at all.
        own(me, staff_id, known!)
        during(me, staff_id, () => kept.remove(me, { [id]: [known] } as never))
      }),
    ]
  }
  const [saveJob, removeJob] = ways('工作经历', 'staff_work_id', jobs)
  // Education alone passes a `during`. The other three take the default, which simply runs the
  // change.
  const [saveEducation, removeEducation] = ways('教育经历', 'staff_education_id', schools, education.during)
  const [saveFamily, removeFamily] = ways('家庭背景', 'staff_family_id', family)
  const [saveTraining, removeTraining] = ways('培训经历', 'staff_training_id', training)

  /** A line that stands there already is put right in what he says of it, any other is new. */
  function put(
    me: Reader,
    staff_id: number,
    part: Brought,
    [id, store]: [id: string, store: Store & { all(me: Reader, whose: { staff_id: number }): object[] }],
    { of, wrote = [], ...line }: Record<string, unknown> & Origin,
    fresh: object = {},
  ) {
    // Storing a line that he left as it was could undo what personnel has changed in that row
    // since he was shown it.
    if (of && !wrote.length) return
    const rows = store.all(me, { staff_id }) as Record<string, unknown>[]
    // Nothing is found for a line without `of`, nor for a row that has been removed meanwhile.
    // Then a row that says the same is looked for, and if there is none either, the line is added
    // as new.
    const shown = rows.find((one) => one[id] === of)
    const known = shown ?? rows.find((one) => isSameLine(part, one, line))
    // What has come to an end doesn't last any more.
    const said = Object.keys(line).filter(
      (one) => isFilled(line[one]) || (one === 'is_so_far' && line.end_date),
    )
    // In the row that he was shown, what he changed counts, even where he emptied a field. In a
    // row found by likeness just the filled fields count, so that a blank doesn't wipe out what is
    // known. Names are widened by INSTEAD: wrote ['is_long'] becomes ['is_long', 'is_so_far'], so
    // the field that the store knows is picked too.
    const names = shown ? wrote.flatMap((one) => [one, INSTEAD[one] ?? one]) : said
    // This writes to the store itself and not through `logged`. Whoever calls `begin` has to note
    // the change, as handing in a completed file does with one note for everything.
    if (known) store.change(me, { ...only(line, names), [id]: known[id] } as never)
    else store.add(me, { ...fresh, ...line, staff_id } as never)
  }

  const relations = dictionary('关系(家人)')
  /** What his file knows, as he would write it down himself. */
  const asTold = (me: Reader, staff_id: number) => ({
    staffEducation: schools.all(me, { staff_id }).map((one) => ({ ...one, id: one.staff_education_id })),
    staffWork: jobs
      .all(me, { staff_id })
      .map((one) => ({ ...one, id: one.staff_work_id, is_long: one.is_so_far })),
    staffFamily: family.all(me, { staff_id }).map((one) => ({
      ...one,
      id: one.staff_family_id,
      self_relation: relations.find(({ id }) => id === one.self_relation_id)?.title ?? '',
    })),
    staffTraining: training.all(me, { staff_id }).map((one) => ({ ...one, id: one.staff_training_id })),
  })

  /** What somebody brings along on his first day, as he wrote it down before. */
  function begin(me: Reader, staff_id: number, told: Told) {
    // His schools are written together inside one wrapper, which isn't entered when he told of
    // none.
    if (told.staffEducation.length)
      education.duringHisOwn(me, staff_id, () => {
        // `notAsked` fills in a new row beneath the line, so whatever the line says itself wins. A
        // row that is known already doesn't get these values.
        for (const one of told.staffEducation)
          put(me, staff_id, 'staffEducation', ['staff_education_id', schools], { ...one }, notAsked)
      })
    for (const one of told.staffWork) {
      // The form says is_long where the store has is_so_far. The value is copied under the store's
      // name, as `put` compares and picks by that.
      const job = { ...one, is_so_far: one.is_long }
      put(me, staff_id, 'staffWork', ['staff_work_id', jobs], job, noDuties)
    }
    for (const one of told.staffFamily) {
      // A relation that the dictionary doesn't list falls back to its last entry. This relies on
      // the dictionary having at least one.
      const known = relations.find(({ title }) => title === one.self_relation) ?? relations.at(-1)!
      const member = { ...one, self_relation_id: known.id }
      put(me, staff_id, 'staffFamily', ['staff_family_id', family], member)
    }
    for (const one of told.staffTraining)
      put(me, staff_id, 'staffTraining', ['staff_training_id', training], { ...one })
  }

  return {
    begin,
    asTold,
    addDegree: education.addDegree,
    // The rows as the stores have them. `asTold` gives the same rows with the names added that his
    // own form uses, such as `id` and `is_long`.
    of: (me: Reader, staff_id: number) => ({
      staffWork: jobs.all(me, { staff_id }),
      staffEducation: schools.all(me, { staff_id }),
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
