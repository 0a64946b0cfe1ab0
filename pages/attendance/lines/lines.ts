import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { computed, onDeactivated, type Ref, ref, shallowRef } from 'vue'
import { busyMask, toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { mapReply } from '@/kit/form/record.ts'
import { readPage, usePagedList } from '@/kit/list/list.ts'
import { useLeaving, useUnsaved } from '@/kit/unsaved.ts'
import { confirmOverwriting } from '../draft.ts'
import { fetchShiftLineStaffList, type LineStaffQuery, saveShiftLine } from './api.ts'
import {
  type Brush,
  contestedIn,
  type Day,
  type Edits,
  type LineRow,
  NO_EDITS,
  type Outcome,
  paint,
  sentRows,
  setMiddle,
  setPart,
  stillMeant,
  type Stroke,
} from './day.ts'

const MOST_STEPS = 50

interface Loaded {
  date: string
  data: LineRow[]
  total: number
}

/**
 * A day of a group, page by page, with what was painted on it and isn't saved yet. What others save meanwhile comes in
 * below that; whatever would take it away asks first.
 */
export function useLines(attendance_group_id: Id, wage: Ref<number>) {
  /** With the day that they belong to: nothing is ever saved under another one. */
  const loaded = shallowRef<Pick<Day, 'date' | 'rows'>>()
  const day = computed<Day | undefined>(() => loaded.value && { ...loaded.value, wage: wage.value })
  const edits = shallowRef(NO_EDITS)
  /** What the edits were before each of the last steps. */
  const steps = shallowRef<readonly Edits[]>([])
  const contested = ref(new Set<string>())
  let startsAnew = false

  function forget() {
    edits.value = NO_EDITS
    steps.value = []
    contested.value = new Set()
  }
  function take({ date, data: rows }: Loaded) {
    const before = day.value
    const now = { date, rows, wage: wage.value }
    if (startsAnew || before?.date !== date) forget()
    else {
      for (const one of contestedIn(before, now, edits.value)) contested.value.add(one)
      edits.value = stillMeant(now, edits.value)
    }
    loaded.value = { date, rows }
  }

  const list = usePagedList<LineRow, Loaded, LineStaffQuery>({
    load: async (query) =>
      mapReply(await fetchShiftLineStaffList(query), (data) => {
        const { rows, total } = readPage(data, query.page, query.page_size)
        return { date: query.day, data: rows, total }
      }),
    pick({ data }) {
      take(data)
      return data
    },
    query: {
      attendance_group_id,
      day: dayjs().format('YYYY-MM-DD'),
      post_id: '',
      depart_ids: '',
      employee_type: '',
      salary_type: '',
      search: '',
    },
    size: 10,
  })

  useUnsaved(() => edits.value.size > 0, { outlasts: true })
  // Whoever has gone to another page was asked.
  onDeactivated(forget)
  const mayLeave = useLeaving()
  async function reload(load: () => unknown) {
    startsAnew = true
    try {
      await load()
      // What could not be loaded isn't asked for once more, over what somebody paints meanwhile.
      if (list.error) Object.assign(list.query, list.shown)
    } finally {
      startsAnew = false
    }
  }

  function settle({ edits: next, refusal }: Outcome) {
    if (refusal) toast.warning(refusal)
    if (next === edits.value) return
    steps.value = [...steps.value, edits.value].slice(-MOST_STEPS)
    edits.value = next
  }
  const saving = useAction(
    ({ date }: Day, rows: LineRow[]) =>
      saveShiftLine({ attendance_group_id, day: date, line_data: JSON.stringify(rows) }),
    { ok: '保存成功!', failed: '保存失败', then: () => reload(list.reload) },
  )

  return {
    list,
    day,
    edits,
    canUndo: computed(() => steps.value.length > 0),
    /** Loads something else, or the same once more, unless somebody wants to keep what he has painted. */
    show: async (load: () => unknown) => (await mayLeave()) && (await reload(load), true),
    paint: (stroke: Stroke, brush: Brush) => settle(paint(day.value!, edits.value, stroke, brush)),
    setPart: (row: LineRow, part: number) => settle(setPart(day.value!, edits.value, row, part)),
    setMiddle: (row: LineRow, time: string) => settle(setMiddle(day.value!, edits.value, row, time)),
    undo() {
      const last = steps.value.at(-1)
      if (!last) return
      steps.value = steps.value.slice(0, -1)
      edits.value = stillMeant(day.value!, last)
    },
    /** True once it is saved. */
    async save() {
      const isContested = [...contested.value].some((one) => edits.value.has(one))
      if (isContested && !(await confirmOverwriting())) return false
      const close = busyMask('保存中…')
      return (await saving.run(day.value!, sentRows(day.value!, edits.value)).finally(close)) !== null
    },
  }
}
