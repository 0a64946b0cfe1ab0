/*
 * Connects the calls for bulletins with their store. The same four calls, for list, detail,
 * receipt and reading all, are set up for each kind in `BULLETIN_KINDS`, with paths and field
 * names built from it. Two more belong to no single kind: the newest of both, and the control call
 * that publishes.
 */
import { picklist } from 'valibot'
import { audience } from '../ground/audience.ts'
import { pageSize, paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { must, num, orMade, orNum, orText } from '../input.ts'
import { Bulletins } from './bulletins.ts'
import { type BulletinKind, BULLETIN_KINDS } from './kinds.ts'
import { seedBulletins } from './seed.ts'

const LONGEST_MESSAGES = 1_000

/** What the company publishes: its notices, and its institutions, which are its own rules. */
export function bulletins(house: House) {
  const { service, people } = house
  const { get, post } = service
  const bulletins = new Bulletins(house, (all) => seedBulletins(house, all))

  for (const kind of Object.keys(BULLETIN_KINDS) as BulletinKind[]) {
    const { path, types } = BULLETIN_KINDS[kind]
    // For a notice this is `customer_notice_staff_id`, which `shown` gives out with each row and
    // which comes back here.
    const key = `customer_${kind}_staff_id`
    // Object keys are text, so the number is restored for the wire.
    const type_list = Object.entries(types).map(([id, name]) => ({
      [`customer_${kind}_type_id`]: Number(id),
      [`${kind}_type_name`]: name,
    }))

    get(
      `${path}/List`,
      { ...paging, [`${kind}_type_id`]: orNum(), [`${kind}_title`]: orText() },
      (me, query) => {
        // The names depend on the kind, so their types are lost here. Both values are converted
        // and passed on as `type_id` and `title`, which `page` expects for either kind.
        const { [`${kind}_type_id`]: type_id, [`${kind}_title`]: title } = query as Record<string, unknown>
        const wanted = { ...query, type_id: Number(type_id), title: String(title) }
        return { list: bulletins.page(me, kind, wanted), type_list }
      },
    )
    get(`${path}/Detail`, { [key]: num }, (me, input) => {
      const { customer_name, identify_code } = people.company(me.customer_id)!
      return {
        info: bulletins.open(me, kind, input[key]!),
        customer: { customer_name, customer_invitation_code: identify_code },
      }
    })
    // `input` is left with the one field under `key`, after `sign` is taken out.
    post(`${path}/Receive`, { [key]: num, sign: orMade }, (me, { sign, ...input }) =>
      bulletins.receive(me, kind, Number(input[key]), String(sign)),
    )
    post(`${path}/ReadAll`, {}, (me) => bulletins.readAll(me, kind))
  }

  get(
    'desktop/staff.Message/indexTop',
    { page_size: pageSize(LONGEST_MESSAGES), title: orText() },
    (me, query) => bulletins.latest(me, query),
  )

  // Publishes for the company of whoever calls. Kinds are listed literally here, so a new one in
  // `BULLETIN_KINDS` must be added by hand.
  service.control(
    'publish',
    {
      kind: picklist(['notice', 'institution']),
      title: must('请输入标题'),
      type_id: orNum(1),
      signed: orText('人力资源部'),
      content: orText(),
      is_sign_receive: orNum(),
      is_hand_sign: orNum(),
      is_face_auth: orNum(),
      range: audience,
    },
    (me, { range, ...bulletin }) => bulletins.publish(me.customer_id, bulletin, range),
  )
}
