import { choice, type Field, own } from '@/kit/form/fields.ts'
import { joined, type ScopeName } from '../groups/group.ts'
import ScopeInput from './ScopeInput.vue'

/** Whom results are about; the numbers are on the wire. */
export const Whom = { everybody: '1', groups: '2', people: '3' } as const

export interface PickedPerson extends ScopeName {
  type: 'depart' | 'member'
}
export interface ResultScope {
  code: string
  groups: ScopeName[]
  /** Departments first. */
  people: PickedPerson[]
}
export const scopeOf = (code: ResultScope['code']): ResultScope => ({ code, groups: [], people: [] })

const offers = [
  { value: Whom.everybody, label: '全公司' },
  { value: Whom.groups, label: '考勤组' },
  { value: Whom.people, label: '部门/人员' },
]

/**
 * Filters for whom results are about. `sentScope` says it to the service, `buildPersonnelRange` in words.
 *
 *     const list = usePagedList({
 *       load: (query: ResultScope & PageQuery) => fetchAbnormalList(sentScope(query)),
 *       query: scopeOf(''),
 *     })
 *     <ListPage :more="scopeFields([Whom.everybody, Whom.people])" …>
 */
export const scopeFields = <Query extends ResultScope>(
  offered: readonly string[] = Object.values(Whom),
): Field<Query>[] => [
  choice(
    'code',
    '人员范围',
    offers.filter(({ value }) => offered.includes(value)),
    {
      placeholder: '请选择',
      required: true,
    },
  ),
  own(ScopeInput)('people', '部门人员', {
    placeholder: '请选择部门或人员',
    when: ({ code }) => code === Whom.people,
  }),
  own(ScopeInput)('groups', '考勤组', {
    placeholder: '请选择考勤组',
    when: ({ code }) => code === Whom.groups,
  }),
]

const ofType = (people: readonly PickedPerson[], wanted: PickedPerson['type']) =>
  people.filter(({ type }) => type === wanted)

/** A query as the service reads it: only what the scope asks for. */
export function sentScope<Query extends ResultScope>({ groups, people, ...query }: Query) {
  const meant = query.code === Whom.people ? people : []
  return {
    ...query,
    ids: joined(query.code === Whom.groups ? groups : ofType(meant, 'member')),
    depart_ids: joined(ofType(meant, 'depart')),
  }
}

/** As it stands in the list of exports. */
export function buildPersonnelRange(
  { code, groups, people }: ResultScope,
  between = { groups: '、', people: ',' },
) {
  const names = (all: readonly ScopeName[]) => all.map(({ name }) => name)
  if (code === Whom.everybody) return '全公司'
  if (code === Whom.groups) return names(groups).join(between.groups)
  return code === Whom.people ? names(people).join(between.people) : ''
}
