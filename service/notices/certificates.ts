/*
 * Keeps applications for certificates, tells the employee of each through a notice, and gives out
 * the text of those that are issued, on screen or as a PDF. `add` stores the record and sends its
 * card; a later change of state rewrites that card from the record. Both ways of reading go
 * through `issued`, which refuses until `issue_status` says that the certificate is there. The
 * text itself isn't stored but composed by `textOf` whenever it is asked for.
 */
import { refuse } from '../frame.ts'
import { dayInWords } from '../ground/days.ts'
import { asText, printPdf } from '../ground/print.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, num, orNum, orText } from '../input.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { NoticeType } from './kinds.ts'

const State = { waiting: 1, approved: 2, refused: 3 } as const
/**
 * Keyed by the codes in `State`; a card carries both the code and these words.
 */
const STATES: Record<number, string> = { 1: '待审核', 2: '通过', 3: '审批拒绝' }
const ISSUED = 2

/** What the company certifies of its employees. They ask for it on the phone, and personnel decides. */
export function certificates(house: House) {
  const { service, people, notices, files } = house
  const kept = records(house, 'certificates', {
    id: 'apply_certificate_id',
    fields: {
      apply_type_cn: must('请选择证明类型'),
      apply_reason: orText(),
      /** 0 the employee asked for it, 1 personnel issued it unasked. */
      issue_type: orNum(),
      apply_status: orNum(State.waiting),
      /** 1 it is being made, 2 it is there. */
      issue_status: orNum(),
      remark: orText(),
    },
    own: true,
  })
  type Certificate = ReturnType<typeof kept.one>

  // The certificate's own id doubles as the preview id, but only once it is issued; until then the
  // card carries 0. `Detail` and `DownloadPdf` take this id back.
  const cardOf = (certificate: Certificate) => ({
    ...certificate,
    apply_status_cn: STATES[certificate.apply_status],
    staff_table_preview_id: certificate.issue_status === ISSUED ? certificate.apply_certificate_id : 0,
  })
  function add(me: { staff_id: number; customer_id: number }, certificate: Parameters<typeof kept.add>[1]) {
    const { apply_certificate_id } = kept.add(me, certificate)
    const { apply_type_cn: title } = certificate
    // The card is built from the record as read back, so it also has the id and the fields that
    // were filled in on storing.
    notices.send(me.staff_id, {
      notice_type: NoticeType.certificate,
      title,
      about: apply_certificate_id,
      card: cardOf(kept.one(me, apply_certificate_id)),
    })
    return { apply_certificate_id }
  }

  /** Who he is and since when, as the company knows it on the day of issue. */
  function textOf({ apply_type_cn, apply_reason, update_time }: Certificate, staff_id: number) {
    // Names, department and post come from the directory at the time of the call, while the reason
    // and type come from the record.
    const { real_name, customer_id, depart_name, post_name, entry_date } = people.staff(staff_id)!
    const { customer_name } = people.company(customer_id)!
    // Either part may be empty: a department without a post stands alone, and with neither the
    // whole clause about the position drops out of the sentence below.
    const place = [depart_name, post_name].filter(Boolean).join('')
    // Names and reasons are free text, so they pass through `asText` before they are set into
    // markup.
    const line = (text: string, style: string) => `<p style="line-height:2;${style}">${asText(text)}</p>`
    return [
      line(apply_type_cn, 'font-size:22px;text-align:center'),
      line(
        `兹证明${real_name}自${dayInWords(entry_date)}起在${customer_name}工作${place && `，现任${place}`}。`,
        'text-indent:2em',
      ),
      line(`本证明${apply_reason && `用于${apply_reason}，`}不作任何形式的担保。`, 'text-indent:2em'),
      line(customer_name, 'text-align:right'),
      line(dayInWords(update_time), 'text-align:right'),
    ].join('')
  }
  // Looks the certificate up on behalf of `me`, and is what both calls below rely on for the
  // refusal.
  function issued(me: { staff_id: number; customer_id: number }, id: number) {
    const certificate = kept.one(me, id)
    if (certificate.issue_status !== ISSUED) refuse('证明尚未开具')
    return { name: certificate.apply_type_cn, content: textOf(certificate, me.staff_id) }
  }

  const base = 'desktop/staff.ApplyCertificate'
  service.get(`${base}/Detail`, { staff_table_preview_id: num }, (me, { staff_table_preview_id: id }) => {
    const { content } = issued(me, id)
    // Comes after `issued`, so a refused request leaves the notice unread.
    notices.read(me, NoticeType.certificate, id)
    return { info: { staff_table_preview_id: id, content } }
  })
  service.post(
    `${base}/DownloadPdf`,
    { staff_table_preview_id: num },
    (me, { staff_table_preview_id: id }) => {
      // The certificate is checked and its text composed before the asynchronous part is returned;
      // a refusal thus comes before any printing starts.
      const { name, content } = issued(me, id)
      return async () => ({
        url: files.keep('certificates', await printPdf(name, content), me.staff_account_id).path,
      })
    },
  )

  service.control('certificate', kept.fields, add)
  service.control('certificate_state', kept.changes, (me, change) => {
    kept.change(me, change)
    const { apply_certificate_id: id } = change
    // Read again after the change, so the card shows the stored state, and the preview id appears
    // as soon as the certificate is issued.
    notices.change(NoticeType.certificate, id, { card: cardOf(kept.one(me, id)) })
  })

  service.steps('certificates', [
    () => {
      // Seven days of 86,400,000 milliseconds each. The seeded people get a certificate that is
      // already approved and issued, so it can be opened without any control call.
      const weekAgo = service.clock.now() - 7 * 86_400_000
      const common = { issue_type: 0, apply_status: State.approved, issue_status: ISSUED, remark: '' }
      for (const staff of peopleToSignInAs(people))
        service.clock.at(weekAgo, () =>
          add(staff, { ...common, apply_type_cn: '在职证明', apply_reason: '办理签证' }),
        )
    },
  ])
}
