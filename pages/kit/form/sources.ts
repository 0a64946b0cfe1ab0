/*
 * Holds the choices that forms share, and turns flat lists into nested options. Each source is
 * made once, when the module loads, so its options and due time are common to whoever calls its
 * getter. A call returns at once what is there, starting a request if one is due; the reply
 * replaces the ref, which updates those who read it reactively.
 */
import { shallowRef } from 'vue'
import { fetchStaffDropDown, getPhoneBook } from '@/core/api/account.ts'
import type { DepartmentEntry } from '@/core/api/records.ts'
import { fetchAreaDictionary } from '@/core/api/regions.ts'
import { useComeback } from '@/core/comeback.ts'
import type { ServiceReply } from '@/core/http.ts'
import { everybodyIn } from '@/core/look-ups.ts'
import { buildTree } from '@/core/trees.ts'
import type { Option } from './fields.ts'

const MINUTE = 60_000

/**
 * Options that many forms choose from. They are asked for when somebody first looks, and anew from time to time;
 * whoever shows them follows.
 */
function source<T>(ask: () => Promise<ServiceReply<T>>, read: (data: T) => Option[], keep = MINUTE) {
  const options = shallowRef<readonly Option[]>([])
  const comeback = useComeback()
  // Zero makes the very first look load.
  let due = 0
  async function load() {
    // While a request is under way nothing is due, so further looks don't start a second one.
    due = Infinity
    // A refusal or failure is due again after a minute, even where `keep` is Infinity, as for the
    // regions.
    let pause = MINUTE
    try {
      const { code, data } = await ask()
      if (code === 200) {
        options.value = read(data)
        pause = keep
      }
    } catch (error) {
      comeback.after(error, load)
    }
    due = performance.now() + pause
  }
  return () => {
    if (performance.now() >= due) void load()
    return options.value
  }
}

/** A flat list as options that lie within each other. */
export function optionTree<T extends object>(
  list: readonly T[],
  id: keyof T & string,
  parent: keyof T & string,
  label: keyof T & string,
): Option[] {
  type Node = T & { children?: Node[] }
  const optionOf = (node: Node): Option => ({
    value: node[id] as number,
    label: String(node[label]),
    ...(node.children && { children: node.children.map(optionOf) }),
  })
  return buildTree(list, id, parent).map(optionOf)
}

export const departmentTree = (list: readonly DepartmentEntry[] = []) =>
  optionTree(
    list.filter(({ type = 'depart' }) => type === 'depart'),
    'depart_id',
    'parent_id',
    'depart_name',
  )

export const companyDepartments = source(
  () => fetchStaffDropDown({ method: 6, type: 2 }),
  ({ depart_list }) => departmentTree(depart_list),
)

export const colleagues = source(
  () => getPhoneBook(),
  (book) => everybodyIn(book).map(({ staff_id, real_name }) => ({ value: staff_id, label: real_name })),
)

const regions = source(fetchAreaDictionary, (list) => optionTree(list, 'code', 'pcode', 'name'), Infinity)
/**
 * With 2 levels, provinces keep their cities and the cities lose their children. It copies the
 * options, since the full tree is shared by callers with other depths.
 */
const cutTo = (options: readonly Option[], levels: number): Option[] =>
  options.map(({ children, ...option }) =>
    children && levels > 1 ? { ...option, children: cutTo(children, levels - 1) } : option,
  )
/** Provinces with their cities and, at the third level, districts. */
export function regionsTo(levels: number) {
  let whole: readonly Option[] = []
  let cut: readonly Option[] = []
  return () => {
    // Cuts again only when the source has a new array; until then callers get the same one back.
    if (regions() !== whole) cut = cutTo((whole = regions()), levels)
    return cut
  }
}
