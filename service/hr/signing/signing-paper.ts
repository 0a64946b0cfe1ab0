/*
 * Turns a contract template, with or without the particulars of one signing, into a paper and then
 * into HTML to print. paperOf builds plain data: a title, pairs of facts and a list of clauses,
 * with a visible blank where something is unknown. markupOf needs only that data, and adds
 * signature, seal and dates below it. Clause numbers exist only in the markup; the data just marks
 * which lines are headings.
 */
import { array, boolean, type InferOutput, object, string, tuple } from 'valibot'
import { dayInWords } from '../../ground/days.ts'
import { asText } from '../../ground/print.ts'
import { isEmployment, isOpenEnded } from '../contracts/contract-days.ts'
import type { KnownTemplate } from './signing-templates.ts'

/** Whom a contract is between, and what was filled in. */
interface SigningFacts {
  contract_no: string
  doc_title: string
  company: string
  employee: { real_name: string; mobile: string; id_card: string }
  contract_start_time: string
  contract_end_time: string
  values: Record<string, string>
}

/** What people read and sign. */
export const contractPaper = object({
  title: string(),
  company: string(),
  facts: array(tuple([string(), string()])),
  clauses: array(object({ text: string(), isHeading: boolean() })),
})
type ContractPaper = InferOutput<typeof contractPaper>

const EMPTY = '＿＿＿＿'

/** A contract as people read it; of a template alone, with its blanks. */
export function paperOf(template: KnownTemplate, signing?: SigningFacts): ContractPaper {
  const { template_name, contract_type, content } = template
  // Without a signing all of these are undefined and end as blanks below; values alone needs an
  // object, because the clauses look their keys up in it.
  const { doc_title, contract_no, company, employee, values = {} } = signing ?? {}
  const { contract_start_time: from, contract_end_time: to } = signing ?? {}
  // Completes what begins with the first day: 自…起生效 when open-ended, 自…至…止 with a last day.
  // Without a first day the whole fact is a blank, even if the last day is known.
  const until = isOpenEnded(contract_type) ? '起生效' : to ? `至${dayInWords(to)}止` : ''
  const role = (name: string) => (isEmployment(contract_type) ? `（${name}）` : '')
  // Each line of the content is one clause: "# 工资" becomes a heading with the text 工资, and {pay}
  // becomes its value. An empty value counts as missing there, hence || and not ??.
  return {
    title: doc_title || template_name,
    company: company ?? '',
    facts: [
      ['合同编号', contract_no ?? EMPTY],
      [`甲方${role('用人单位')}`, company ?? EMPTY],
      [`乙方${role('劳动者')}`, employee?.real_name ?? EMPTY],
      ['联系电话', employee?.mobile ?? EMPTY],
      ['证件号码', employee?.id_card || EMPTY],
      ['合同期限', from ? `自${dayInWords(from)}${until}` : EMPTY],
    ],
    clauses: content.split('\n').map((line) => ({
      isHeading: line.startsWith('#'),
      text: line.replace(/^#\s*/, '').replace(/\{(\w+)\}/g, (_, key: string) => values[key] || EMPTY),
    })),
  }
}

/**
 * The seal is positioned absolutely inside its side's box, so it lies over the text and doesn't
 * push the date down.
 */
const STYLE = `<style>
  body { font: 14px/2 'Noto Serif CJK SC', 'Noto Sans CJK SC', serif }
  h1 { font-size: 24px; text-align: center }
  h2 { margin: 16px 0 0; font-size: 15px; break-after: avoid }
  p { margin: 0; text-indent: 2em }
  table { margin-bottom: 16px }
  td:first-child { padding-right: 16px; white-space: nowrap }
  .ends { display: flex; justify-content: space-between; margin-top: 48px; break-inside: avoid }
  .ends div { display: flex; position: relative; width: 45%; min-height: 168px; flex-direction: column }
  .ends img { width: 180px }
  .ends span:last-child { margin-top: auto }
  svg { position: absolute; top: -8px; left: 72px; width: 144px; fill: #d22; opacity: 0.8 }
</style>`

/** The company's round seal, with its name along the edge. */
const seal = (company: string) => `<svg viewBox="0 0 160 160">
  <circle cx="80" cy="80" r="75" fill="none" stroke="#d22" stroke-width="4" />
  <path id="edge" d="M 28 106 A 58 58 0 1 1 132 106" fill="none" />
  <text font-size="${Math.min(16, 210 / company.length)}" text-anchor="middle">
    <textPath href="#edge" startOffset="50%">${asText(company)}</textPath></text>
  <text x="80" y="92" font-size="36" text-anchor="middle">★</text>
  <text x="80" y="124" font-size="14" text-anchor="middle">合同专用章</text>
</svg>`

/** The same as markup to print, with what both sides have put below it so far. */
export function markupOf(
  { title, company, facts, clauses }: ContractPaper,
  { sign = '', signed = '', sealed = '' }: { [name in 'sign' | 'signed' | 'sealed']?: string },
) {
  const rows = facts.map(([name, value]) => `<tr><td>${name}：</td><td>${asText(value)}</td></tr>`)
  const lines = clauses.map(({ text, isHeading }, at) => {
    // Counts the headings up to and including this one: heading, text, heading gives 1 and 2.
    const order = clauses.slice(0, at + 1).filter((one) => one.isHeading).length
    return isHeading ? `<h2>第${order}条　${asText(text)}</h2>` : `<p>${asText(text)}</p>`
  })
  // While sign, signed or sealed is empty, its && yields an empty string, so the labels are
  // printed with nothing beside them.
  return `${STYLE}<h1>${asText(title)}</h1><table>${rows.join('')}</table>${lines.join('')}
    <section class="ends">
      <div><span>甲方（盖章）：</span>${sealed && seal(company)}<span>日期：${sealed && dayInWords(sealed)}</span></div>
      <div><span>乙方（签字）：</span>${sign && `<img src="${asText(sign)}" alt="">`}<span>日期：${signed && dayInWords(signed)}</span></div>
    </section>`
}
