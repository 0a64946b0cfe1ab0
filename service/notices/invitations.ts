/*
 * Keeps invitations to complete one's file and moves them from asked to handed in to confirmed.
 * `invite` stores one and sends its notice; `move` takes all of a person's invitations in one
 * state on to the next, in the record and on the notice's card alike. The person's page lists what
 * is asked and hands it in, and a control call confirms.
 */
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, orNum, orText } from '../input.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { NoticeType } from './kinds.ts'

const State = { asked: 1, handedIn: 2, confirmed: 3 } as const

/** Personnel asks people to complete what the company knows of them; they do so on the page of their file. */
export function archiveInvitations(house: House) {
  const { service, people, notices } = house
  const kept = records(house, 'archive_invitations', {
    id: 'complete_archives_id',
    fields: {
      remind_list_cn: must('请选择待完善内容'),
      remind_content: orText(),
      remind_status: orNum(State.asked),
    },
    own: true,
  })
  type Invited = { staff_id: number; customer_id: number }

  function invite(me: Invited, invitation: Parameters<typeof kept.add>[1]) {
    const { complete_archives_id: about } = kept.add(me, invitation)
    const notice = {
      notice_type: NoticeType.archive,
      title: '完善档案提醒',
      content: invitation.remind_content,
    }
    notices.send(me.staff_id, { ...notice, about, card: invitation })
  }
  // Only those in the state `from` are touched. Confirming before anything was handed in therefore
  // changes nothing, and handing in twice does no more than once.
  function move(me: Invited, from: number, remind_status: number) {
    for (const { complete_archives_id: id } of kept.all(me).filter((one) => one.remind_status === from)) {
      kept.change(me, { complete_archives_id: id, remind_status })
      // The card has a copy of the status from the time of sending, so it must follow the record.
      notices.change(NoticeType.archive, id, { card: { remind_status } })
    }
  }

  // An invitation leaves this list as soon as it is handed in, without waiting for the
  // confirmation.
  service.post('site/archives/asked', {}, (me) => ({
    list: kept.all(me).filter(({ remind_status }) => remind_status === State.asked),
  }))
  service.post('site/archives/handIn', {}, (me) => move(me, State.asked, State.handedIn))
  service.control('invite_archives', kept.fields, invite)
  service.control('confirm_archives', {}, (me) => move(me, State.handedIn, State.confirmed))

  service.steps('archive invitations', [
    () => {
      // Dated three days back, in milliseconds.
      for (const staff of peopleToSignInAs(people))
        service.clock.at(service.clock.now() - 3 * 86_400_000, () =>
          invite(staff, {
            remind_list_cn: '紧急联系人、教育经历',
            remind_content: '请在本月内完成，如有变更请及时更新。',
            remind_status: State.asked,
          }),
        )
    },
  ])
}
