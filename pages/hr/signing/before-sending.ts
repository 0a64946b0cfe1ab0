import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { confirm } from '@/core/message.ts'
import { namesOf } from '@/kit/people/whom.ts'
import { checkRecipients, type Recipient } from './api.ts'

/** What is asked before people get another contract. Where it may not be so, nothing is sent. */

async function ask(facts: readonly string[], deed: string, cancel: string) {
  if (!facts.length) return
  const text = `${facts.join('；')}，是否仍要${deed}？`
  if (!(await confirm(text, { ok: `仍要${deed}`, cancel }))) throw new DOMException('', 'AbortError')
}

async function fetchRecipients(staff_id: readonly Id[]): Promise<Recipient[]> {
  const { code, data } = await checkRecipients({ staff_id })
  return code === 200 ? data : []
}

/** Whom somebody has sent one that isn't signed by both sides yet. */
function underWay(people: readonly Recipient[]) {
  const asked = people.filter(({ began }) => began)
  if (!asked.length) return []
  const whom = people.length > 1 ? namesOf(asked) : '他'
  const days = [...new Set(asked.map(({ began }) => dayjs(began).format('M月D日')))]
  return [`已${days.length > 1 ? '' : `于${days[0]}`}向${whom}发起`]
}

/** Names what is still blank as well, in the contract and of whom it is for. */
export async function checkSending(staff_id: readonly Id[], blanks: readonly string[]) {
  const people = staff_id.length ? await fetchRecipients(staff_id) : []
  const unknown = people.filter(({ has_id_card }) => !has_id_card)
  const whose = people.length > 1 ? `${namesOf(unknown)}的` : ''
  const empty = [...blanks, ...(unknown.length ? [`${whose}证件号码`] : [])]
  const named = empty.map((name) => `“${name}”`).join('、')
  const facts = [...underWay(people), ...(named ? [`${named}尚未填写，合同中将留空`] : [])]
  await ask(facts, '发起', named ? '返回填写' : '返回')
}

/** The same before one on paper is written down. */
export const checkSigning = async (staff_id: readonly Id[]) =>
  ask(
    underWay(await fetchRecipients(staff_id)).map((fact) => `${fact}电子合同`),
    '签订',
    '返回',
  )
