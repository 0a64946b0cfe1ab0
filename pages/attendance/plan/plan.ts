import { computed, onDeactivated, shallowRef } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { busyMask, toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { type ListData, type PagedListOptions, usePagedList } from '@/kit/list/list.ts'
import { sayRestored } from '@/kit/half-written.ts'
import { useLeaving, useUnsaved } from '@/kit/unsaved.ts'
import { confirmOverwriting } from '@/kit/form/draft.ts'
import { type EditOutcome, isContested, type PlanDays, type PlanEdits, type Seen } from './edits.ts'

const MOST_STEPS = 50

interface PlanOptions<Row, Data, Query extends object, Page, Day> extends Pick<
  PagedListOptions<Row, Query, Data>,
  'load' | 'query' | 'size'
> {
  rows(data: Data): ListData<Row>
  /** A page as it is planned on. */
  read(data: Data): Page
  /** The edits that still mean something over it. */
  keep(page: Page, edits: PlanEdits<Day>): PlanEdits<Day>
  save(page: Page, edits: PlanEdits<Day>): Promise<ServiceReply<unknown>>
  saved: string
  /** The name under which what isn't saved waits for its writer: it tells the plan from all others. */
  name: string
}

/** What was edited, and where in the list. */
interface Left<Day, Query> {
  edits: (readonly [key: string, day: Day & Seen])[]
  query: Query
  page: number
  size: number
}

/**
 * People's days, page by page, with what was edited on them and isn't saved yet. What others save meanwhile comes in
 * below that; whatever would take the edits away asks first.
 *
 *     const plan = usePlan({ load: fetchMonth, rows: (data) => data.people, read: readMonth, name: `roster.${group}`, keep: meantInMonth, save, … })
 *     plan.write(applyEdit(plan.page.value!, plan.edits.value, chosen, brush))
 */
export function usePlan<Row, Data, Query extends object, Page extends { cells: PlanDays<Day> }, Day>({
  rows,
  read,
  keep,
  save,
  saved,
  name,
  ...options
}: PlanOptions<Row, Data, Query, Page, Day>) {
  const data = shallowRef<Data>()
  const page = computed(() => data.value && read(data.value))
  const edits = shallowRef<PlanEdits<Day>>(new Map())
  const written = (): Left<Day, Query> | undefined => {
    const { shown, page, size } = list
    return edits.value.size ? { edits: [...edits.value], query: shown as Query, page, size } : undefined
  }
  const unsaved = useUnsaved(name, written, { outlasts: true })
  const left = unsaved.begin()
  if (left) edits.value = new Map(left.edits)
  /** What the edits were before each of the last steps. */
  const steps = shallowRef<readonly PlanEdits<Day>[]>([])
  function forget() {
    edits.value = new Map()
    steps.value = []
  }

  const list = usePagedList<Row, Data, Query>({
    ...options,
    immediate: !left,
    pick(reply) {
      data.value = reply.data
      edits.value = keep(page.value!, edits.value)
      return rows(reply.data)
    },
  })
  /** What is edited stays until something else has arrived. */
  async function replace(load: () => unknown) {
    await load()
    if (!list.error) forget()
  }

  if (left) {
    Object.assign(list, { query: left.query, size: left.size })
    void list.goTo(left.page)
    sayRestored()
  }
  // Whoever has gone to another page was asked.
  onDeactivated(forget)
  const mayLeave = useLeaving()
  const saving = useAction(save, {
    ok: saved,
    failed: '保存失败',
    then: () => replace(list.renew),
    refused: () => list.renew(),
  })

  return {
    list,
    data,
    page,
    edits,
    canUndo: computed(() => steps.value.length > 0),
    /** Loads something else, or the same once more, unless somebody wants to keep his edits. */
    async show(load: () => unknown) {
      if (!(await mayLeave())) return false
      // What could not be loaded before isn't asked for once more.
      Object.assign(list.query as object, list.shown)
      await replace(load)
      return true
    },
    write({ edits: next, refusals }: EditOutcome<Day>) {
      refusals.forEach(toast.warning)
      if (next === edits.value) return
      steps.value = [...steps.value, edits.value].slice(-MOST_STEPS)
      edits.value = next
      if (list.error) void list.stay()
    },
    undo() {
      const last = steps.value.at(-1)
      if (!last) return toast.warning('没有可撤销的操作')
      steps.value = steps.value.slice(0, -1)
      edits.value = keep(page.value!, last)
      toast.success('已撤销上一步')
    },
    /** As it was saved. */
    restore() {
      forget()
      return list.renew()
    },
    /** True once it is saved. */
    async save() {
      if (isContested(page.value!.cells, edits.value) && !(await confirmOverwriting())) return false
      const close = busyMask('保存中…')
      return (await saving.run(page.value!, edits.value).finally(close)) !== null
    },
  }
}
