import { httpGet } from '../http.ts'

/** A province, city or district; provinces have the parent 0. */
export interface RegionEntry {
  code: number
  pcode: number
  name: string
}
export const fetchAreaDictionary = () =>
  httpGet<RegionEntry[]>('/desktop/dictionary.Dictionary/getAreaDictionary')
