import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { computed, onDeactivated, shallowRef } from 'vue'
import { busyMask, toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { usePagedList } from '@/kit/list/list.ts'
import { useLeaving, useUnsaved } from '@/kit/unsaved.ts'
import { confirmOverwriting } from '../draft.ts'
import type { Cycle } from '../groups/time/plans.ts'
import { editShiftRecord, fetchShiftRecordEditForm, type RosterPage, type RosterQuery } from './api.ts'
import {
  applyEdit,
  type Brush,
  type Chosen,
  type Edits,
  fillFromCycle,
  isSame,
  type Month,
  NO_EDITS,
  type Outcome,
  readMonth,
  type RosterRow,
  sentCells,
  stillMeant,
} from './month.ts'

const MOST_STEPS = 50

/**
 * A month of a group, page by page, with what was changed in it and isn't saved yet. What others save meanwhile comes in
 * below that; whatever would take the edits away asks first.
 */
export function useRoster(attendance_group_id: Id) {
  const month = shallowRef<Month>()
  const page = shallowRef<RosterPage>()
  const edits = shallowRef(NO_EDITS)
  /** What the edits were before each of the last steps. */
  const steps = shallowRef<readonly Edits[]>([])
  /** Days that others have changed since they were changed here. */
  let contested = new Set<string>()
  let startsAnew = false

  function forget() {
    edits.value = NO_EDITS
    steps.value = []
    contested = new Set()
  }
  function take(data: RosterPage) {
    const before = month.value
    const now = readMonth(
      dayjs().format('YYYY-MM-DD'),
      data.header,
      data.shift_list.data,
      data.info.attendance_describe,
    )
    if (startsAnew) forget()
    else {
      edits.value = stillMeant(now, edits.value)
      for (const key of edits.value.keys())
        if (before && !isSame(before.cells.get(key)!, now.cells.get(key)!)) contested.add(key)
    }
    month.value = now
    page.value = data
  }

  const list = usePagedList<RosterRow, RosterPage, RosterQuery>({
    load: fetchShiftRecordEditForm,
    pick({ data }) {
      take(data)
      return data.shift_list
    },
    query: { real_name: '', attendance_group_id, month: dayjs().format('YYYYMM') },
    size: 15,
  })

  useUnsaved(() => edits.value.size > 0, { outlasts: true })
  // Whoever has gone to another page was asked.
  onDeactivated(forget)
  const mayLeave = useLeaving()
  async function reload(load: () => unknown) {
    startsAnew = true
    try {
      await load()
    } finally {
      startsAnew = false
    }
  }
  /** Loads something else, or the same once more, unless somebody wants to keep his edits. */
  const show = async (load: () => unknown) => (await mayLeave()) && (await reload(load), true)

  function settle({ edits: next, refusals }: Outcome) {
    refusals.forEach(toast.warning)
    if (next === edits.value) return
    steps.value = [...steps.value, edits.value].slice(-MOST_STEPS)
    edits.value = next
  }
  const saving = useAction(
    () =>
      editShiftRecord({
        attendance_group_id,
        shift_list: JSON.stringify(sentCells(month.value!, edits.value)),
      }),
    { ok: '保存成功', failed: '保存失败', then: () => reload(list.reload) },
  )

  return {
    list,
    month,
    page,
    edits,
    canUndo: computed(() => steps.value.length > 0),
    show,
    edit: (chosen: Chosen, brush: Brush) => settle(applyEdit(month.value!, edits.value, chosen, brush)),
    fill: (row: RosterRow, cycle: Cycle) => settle(fillFromCycle(month.value!, edits.value, row, cycle)),
    /** As it was saved. */
    restore: () => reload(list.reload),
    undo() {
      const last = steps.value.at(-1)
      if (!last) return toast.warning('没有可撤销的操作')
      steps.value = steps.value.slice(0, -1)
      edits.value = stillMeant(month.value!, last)
      toast.success('已撤销上一步')
    },
    async save() {
      if ([...contested].some((key) => edits.value.has(key)) && !(await confirmOverwriting())) return
      const close = busyMask('保存中…')
      await saving.run().finally(close)
    },
  }
}
