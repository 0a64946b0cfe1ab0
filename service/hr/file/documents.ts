import type { Member, UploadedFile } from '../../frame.ts'
import { refuse } from '../../frame.ts'
import { packFiles } from '../../ground/archives.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { ids, num, orNum, orText } from '../../input.ts'
import type { Employees } from '../employees/employees.ts'
import { type FileChange, fileChange } from './file-change.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** What employees hand in on paper, by the fields in which forms send it. */
export const DOCUMENTS = {
  front_id_card: '身份证国徽面',
  back_id_card: '身份证头像面',
  diploma: '毕业证',
  id_photo: '证件照',
  health_certificate: '健康证',
  leaving_certificate: '上家公司离职证明',
  title_certificate: '职称证书',
  report_book: '入职体检报告',
  other_annex: '其他附件',
}
export type Document = keyof typeof DOCUMENTS
const kinds = Object.keys(DOCUMENTS) as Document[]
const each = <V>(value: (kind: Document) => V) =>
  Object.fromEntries(kinds.map((kind) => [kind, value(kind)])) as Record<Document, V>

/** The papers of the employees, the newest of each kind. */
export function openDocuments(house: House, employees: Employees) {
  const { service, files } = house
  const store = records(house, 'documents', {
    id: 'staff_annex_id',
    fields: { staff_id: num, ...each(() => orText()) },
    by: ['staff_id'],
  })
  employees.keeps(store)

  /** Puts in what is new; where each of them lies, by its kind. */
  function change(me: Reader, staff_id: number, given: Partial<Record<Document, string>>) {
    const [known] = store.all(me, { staff_id })
    if (known) store.change(me, { ...given, staff_annex_id: known.staff_annex_id })
    else store.add(me, { ...each(() => ''), ...given, staff_id })
  }
  /** Puts in those that came later than what is there; empty places take any. */
  function bring(me: Reader, staff_id: number, given: Partial<Record<Document, string>>) {
    const [known] = store.all(me, { staff_id })
    const came = (key = '') => files.get(key)?.stored ?? 0
    const newer = Object.entries(given).filter(([kind, key]) => came(key) >= came(known?.[kind as Document]))
    change(me, staff_id, Object.fromEntries(newer))
  }
  /** Their full addresses; empty where one is missing. */
  function of(me: Reader, staff_id: number) {
    const [known] = store.all(me, { staff_id })
    return each((kind) => (known?.[kind] ? `${service.origin}/storage/${known[kind]}` : ''))
  }

  /** Stores papers that came with a call; where each of them lies, by its kind. */
  function keep(sent: UploadedFile[], account: number): Partial<Record<Document, string>> {
    const named = sent.filter((file) => file.field! in DOCUMENTS)
    return Object.fromEntries(named.map((file) => [file.field, files.keep('documents', file, account).path]))
  }
  const upload: FileChange = fileChange({}, (me, staff_id, _, sent) => {
    const kept = keep(sent, me.staff_account_id)
    if (!Object.keys(kept).length) refuse('请选择要上传的附件')
    change(me, staff_id, kept)
    const titles = (Object.keys(kept) as Document[]).map((kind) => DOCUMENTS[kind])
    employees.log.note(me, staff_id, `上传了${titles.join('、')}`)
  })

  service
    .for('staff_roster')
    .post(
      'desktop/hr.Staff/DownAnnex',
      { staff_ids: ids, ...each(() => orNum()) },
      (me, { staff_ids, ...wanted }) => {
        const chosen = kinds.filter((kind) => wanted[kind] === 1)
        if (!chosen.length) refuse('请选择下载类型')
        const entries = staff_ids.flatMap((staff_id) => {
          const [known] = store.all(me, { staff_id })
          const { real_name, code } = employees.one(me, staff_id)
          return chosen.flatMap((kind) =>
            known?.[kind] ? { name: `${real_name} ${code}/${DOCUMENTS[kind]}`, key: known[kind] } : [],
          )
        })
        if (!entries.length) refuse('所选员工没有上传这些附件')
        return files.made(me, () => packFiles(files, '员工附件', entries))
      },
    )

  return { change, bring, keep, of, upload }
}
export type Documents = ReturnType<typeof openDocuments>
