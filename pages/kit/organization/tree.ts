import type { Id } from '@bridge'
import type { PhoneBook, PhoneBookDepartment, PhoneBookEntry } from '@/core/api/account.ts'
import type { FriendEntry } from '@/core/api/people.ts'
import { mobileIn, personName } from '@/core/checks.ts'
import type { OrgDepartment, OrgMember, OrgNode } from './organization.ts'

/**
 * A company to choose from. What a department holds is worked out when it is first opened, so that a
 * company of thousands opens as fast as a small one.
 */
export interface OrgTree {
  root: OrgDepartment | undefined
  /** Departments that stand beside the company itself; only searching and their ids lead there. */
  others?: readonly OrgDepartment[]
  childrenOf(department: OrgDepartment): readonly OrgNode[]
}

/** The pseudo-department of the person's friends. */
export const FRIENDS = 9_999_999_999

/** Tells a place in the tree from every other: a person in two departments stands in two. */
export const placeKey = (node: OrgNode) =>
  node.type === 'depart' ? `depart-${node.depart_id}` : `member-${node.parent_id}-${node.staff_id ?? ''}`

/** The number of a person in a department, as others know it: the digits of both ids. */
const keyOf = (depart_id: Id, staff_id?: Id) => Number(`${depart_id}${staff_id ?? ''}`)

/** The new fields stand first: then an object is copied whole, which takes a fraction of the time. */
function member(person: PhoneBookEntry, parent_id: number): OrgMember {
  const node: OrgMember = {
    type: 'member',
    parent_id,
    ...person,
    depart_id: keyOf(parent_id, person.staff_id),
  }
  // A flat list has its own idea of these.
  node.type = 'member'
  node.parent_id = parent_id
  return node
}

/** Remembers what it was asked. */
function lazily(find: (department: OrgDepartment) => OrgNode[]) {
  const known = new Map<number, OrgNode[]>()
  return (department: OrgDepartment) => {
    const children = known.get(department.depart_id) ?? find(department)
    known.set(department.depart_id, children)
    return children
  }
}

/** The phone book, without people when only departments are wanted. */
export function fromPhoneBook(
  { department, not_in_department_staff_phone_nook: outside }: PhoneBook,
  { people = true, friends }: { people?: boolean; friends?: readonly FriendEntry[] } = {},
): OrgTree {
  const sources = new Map<number, PhoneBookDepartment>()
  function depart({ child: _child, PhoneBook: _people, ...rest }: PhoneBookDepartment): OrgDepartment {
    return { ...rest, type: 'depart' }
  }
  const [first] = department
  const [root, ...others] = department.map(depart)
  const know = (one: PhoneBookDepartment) => {
    if (!sources.has(one.depart_id)) sources.set(one.depart_id, one)
    one.child.forEach(know)
  }
  department.forEach(know)

  const childrenOf = lazily(({ depart_id }) => {
    if (depart_id === FRIENDS) return (friends ?? []).map(friend)
    const source = sources.get(depart_id)
    if (!source) return []
    const own = people ? [...(source === first ? (outside ?? []) : []), ...source.PhoneBook] : []
    const below = source.child.map(depart)
    const befriended = source === first && friends ? [friendsDepartment(depart_id, friends.length)] : []
    return [...befriended, ...below, ...own.map((person) => member(person, depart_id))]
  })
  return { root, others, childrenOf }
}

const friendsDepartment = (parent_id: number, statistics: number): OrgDepartment =>
  ({
    type: 'depart',
    depart_id: FRIENDS,
    depart_name: '我的好友',
    depart_head_id: 'myfriend',
    level: '2',
    parent_id,
    statistics,
  }) as OrgDepartment

const friend = ({ uid, ...rest }: FriendEntry): OrgMember =>
  member({ ...rest, uid, staff_id: Number(uid), staff_account_id: Number(uid) }, FRIENDS)

/** Departments and people in one list, each with its `parent_id`; people may lack a name of their own. */
export type FlatEntry = Partial<Omit<OrgDepartment, 'type'> & PhoneBookEntry> & {
  type?: string
  parent_id: number
}

export function fromFlatList(list: readonly FlatEntry[], { people = true } = {}): OrgTree {
  const departments = list.filter((entry) => entry.type === 'depart')
  const ids = new Set(departments.map((entry) => entry.depart_id))
  const root = departments.find((entry) => !ids.has(entry.parent_id)) as unknown as OrgDepartment | undefined
  const below = new Map<number, FlatEntry[]>()
  for (const entry of list) {
    // Who has no department stands below the company itself.
    const isOutside = entry.type !== 'depart' && root && !ids.has(entry.parent_id)
    const parent = isOutside ? root.depart_id : entry.parent_id
    const siblings = below.get(parent)
    if (siblings) siblings.push(entry)
    else below.set(parent, [entry])
  }
  const childrenOf = lazily(({ depart_id, depart_name }) =>
    (below.get(depart_id) ?? []).flatMap((entry): OrgNode[] => {
      if (entry.type === 'depart') return [entry as unknown as OrgDepartment]
      if (!people) return []
      // Their name may stand where departments have theirs.
      const real_name = entry.real_name || entry.depart_name || ''
      return [member({ ...entry, real_name, depart_name } as PhoneBookEntry, depart_id)]
    }),
  )
  return { root, childrenOf }
}

/** A tree that the opener built: nodes with their `children`. */
export type NestedNode = FlatEntry & { children?: NestedNode[] }
export const fromNested = (tree: NestedNode | readonly NestedNode[], options?: { people?: boolean }) => {
  const flatten = ({ children = [], ...node }: NestedNode, parent_id: number): FlatEntry[] => [
    { ...node, parent_id },
    ...children.flatMap((child) => flatten(child, node.depart_id ?? 0)),
  ]
  return fromFlatList(
    [tree].flat().flatMap((node) => flatten(node as NestedNode, 0)),
    options,
  )
}

/** Every place of the tree, from the top. */
export function* walk(tree: OrgTree, from?: OrgDepartment): Generator<OrgNode> {
  if (!from) {
    for (const top of [tree.root, ...(tree.others ?? [])]) if (top) yield* walk(tree, top)
    return
  }
  yield from
  for (const node of tree.childrenOf(from))
    if (node.type === 'depart') yield* walk(tree, node)
    else yield node
}

/** The departments from the top down to this one. */
export function pathTo(tree: OrgTree, department: OrgDepartment): OrgDepartment[] {
  const path = [department]
  const above = new Map<number, OrgDepartment>()
  for (const node of walk(tree)) if (node.type === 'depart') above.set(node.depart_id, node)
  for (
    let next = above.get(department.parent_id);
    next && !path.includes(next);
    next = above.get(next.parent_id)
  )
    path.unshift(next)
  return path
}

/** The first place of each wanted department and person. */
export function findFirst(
  tree: OrgTree,
  departments: readonly Id[] = [],
  people: readonly Id[] = [],
): OrgNode[] {
  const wanted = new Set([...departments.map((id) => `depart-${id}`), ...people.map((id) => `member-${id}`)])
  const found: OrgNode[] = []
  if (wanted.size)
    for (const node of walk(tree)) {
      if (wanted.delete(`${node.type}-${node.type === 'depart' ? node.depart_id : node.staff_id}`))
        found.push(node)
      if (!wanted.size) break
    }
  return found
}

/**
 * Finds departments by name and people by name or number, whatever the case. The texts are prepared once;
 * a person in several departments is found once.
 */
export function searchIn(tree: OrgTree) {
  const entries: { node: OrgNode; text: string }[] = []
  const seen = new Set<Id>()
  function add(node: OrgNode) {
    if (node.type === 'depart') {
      entries.push({ node, text: node.depart_name.toLowerCase() })
      tree.childrenOf(node).forEach(add)
    } else if (!node.staff_id || !seen.has(node.staff_id)) {
      seen.add(node.staff_id)
      entries.push({ node, text: `${node.real_name}\n${node.mobile ?? ''}`.toLowerCase() })
    }
  }
  for (const top of [tree.root, ...(tree.others ?? [])]) if (top) add(top)
  return (keyword: string) => {
    const part = mobileIn(keyword) ?? keyword.trim().toLowerCase()
    const name = personName(part)
    return entries
      .filter(({ node, text }) => text.includes(node.type === 'depart' ? part : name))
      .map(({ node }) => node)
  }
}
