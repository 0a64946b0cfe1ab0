import type { Id } from '@bridge'
import { failureText } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { type PickOptions, pickOrganization } from '@/kit/organization/organization.ts'
import type { OtherGroupMember } from './api.ts'
import type { ScopeName } from './group.ts'

interface Chosen {
  departs: ScopeName[]
  staff: ScopeName[]
}
const unique = (all: ScopeName[]) => [...new Map(all.map((one) => [one.id, one])).values()]
const idsOf = (all: readonly ScopeName[] = []) => all.map((one) => one.id)

/**
 * Lets the person choose anew who is meant; null when he leaves it as it is. Without `departs` only employees can be
 * chosen.
 */
export async function chooseAnew(
  { departs, staff }: { departs?: readonly ScopeName[]; staff: readonly ScopeName[] },
  { id, title }: Required<Pick<PickOptions, 'id' | 'title'>>,
): Promise<Chosen | null> {
  const selected = { departments: idsOf(departs), people: idsOf(staff) }
  try {
    const picked = await pickOrganization({
      kind: departs ? 'both' : 'people',
      multiple: true,
      personnel: true,
      id,
      title,
      selected,
    })
    return (
      picked && {
        departs: picked.flatMap((one) =>
          one.type === 'depart' ? { id: one.depart_id, name: one.depart_name } : [],
        ),
        // Who works in several departments can be picked in each of them.
        staff: unique(
          picked.flatMap((one) => (one.type === 'member' ? { id: one.staff_id, name: one.real_name } : [])),
        ),
      }
    )
  } catch (error) {
    const text = failureText(error)
    if (text) toast.error(text)
    return null
  }
}

/** Which of these people are to attend here instead of where they are; none when the person closes the question. */
export async function takeOver(question: {
  title: string
  text: string
  people: readonly OtherGroupMember[]
}) {
  let taken: OtherGroupMember[] = []
  await showOver(() => import('./TakeOverDialog.vue'), {
    ...question,
    onTaken: (people: OtherGroupMember[]) => (taken = people),
  })
  return taken
}

export interface PickedGroup {
  attendance_group_id: Id
  attendance_group_name: string
}
/** Lets the person choose attendance groups, for a report or the like; null when he leaves it as it is. */
export const pickAttendanceGroups = (chosen: readonly Id[] = []) =>
  openDialog<PickedGroup[]>('AttendanceGroup', {
    title: '选择考勤组',
    winId: 'attendanceGroup',
    size: { width: 720, height: 560, resizable: false },
    props: { id: 'attendance', idList: { attendance_group_ids: chosen } },
  })
