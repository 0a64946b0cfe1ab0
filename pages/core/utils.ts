import { alert, toast } from './message.ts'
import { Arabia_to_Chinese, Chinese_to_Arabia } from './chinese-numbers.ts'
import { findInTree } from './trees.ts'

/** One element by chance; nothing of an empty list. */
export const randomPick = <T>(list: readonly T[]): T | undefined =>
  list[Math.floor(Math.random() * list.length)]

/** A custom field of a person's file: its group and whether it is shown. */
export interface ProfileField {
  l?: string
  h?: number | string
}
const profileGroups = ['post', 'base', 'card', 'social', 'contact']
export const filterFieldsByGroup = <T extends ProfileField>(
  fields: readonly T[] | null | undefined,
  group: string,
) =>
  profileGroups.includes(group) && Array.isArray(fields)
    ? (fields as T[]).filter((field) => field.l === group && Number(field.h) === 1)
    : []

export interface DictionaryGroup<T = unknown> {
  title: string
  dictionary: T[]
}
/** The entries of the first dictionary with that title. */
export const filter_dict = <T>(
  groups: readonly DictionaryGroup<T>[] | null | undefined,
  title: string,
): T[] => groups?.find((group) => group.title === title)?.dictionary ?? []

export interface Region {
  code: string | number
  name: string
  children?: Region[]
}
/** The names of regions, null where no region has the code. */
export const codeToText = (regions: readonly Region[], codes: readonly (string | number)[]) =>
  codes.map(
    (code) => findInTree<Region>(regions, (region) => String(region.code) === String(code))?.name ?? null,
  )
/** How people write a place: a city that is its own province stands there once. */
export const asPlace = (names: readonly unknown[], between = '/') =>
  [...new Set(names)].filter(Boolean).join(between)

export const commonUtils = { Chinese_to_Arabia, Arabia_to_Chinese, filter_dict, codeToText }

let pendingCopy: ReturnType<typeof setTimeout> | undefined
/** Of several calls within the delay only the last one writes. */
export function copyToClipboard(text: string, delay = 500) {
  clearTimeout(pendingCopy)
  pendingCopy = setTimeout(() => void copyNow(text), delay || 0)
}
async function copyNow(text: string) {
  try {
    await navigator.clipboard.writeText(text)
    toast.success('复制成功！')
  } catch {
    toast.error('复制失败，请手动复制。')
  }
}

/** Says that a request is on its way; true when it was closed. */
export async function showSubmitSuccess(text = '发起成功') {
  await alert(text, { title: '温馨提示', ok: '确认', type: 'success' })
  return true
}
