/*
 * Turns a registration into the shape in which an employee's file is printed, and makes the line
 * of text below the title. A registration holds codes where paper needs words or a plain 1 or 0,
 * so both functions look labels up in the option lists that they are given.
 */
import { asPlace } from '@/core/utils.ts'
import { findOption } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Archive } from '../print/archive.ts'
import type { Registration, ToldPart } from './record.ts'

const titleOf = ({ dictionary }: HrOptions, title: string, id: unknown) =>
  findOption(dictionary(title), id)?.label

/** What is printed of a registration, as that of an employee's whole file. */
export function archiveOf(told: Registration, options: HrOptions): Archive {
  /** 1 or 0, or nothing where it wasn't told. */
  const isSo = (title: string, yes: string, id: unknown) => {
    // The label decides, not the code: a marriage labelled 已婚 gives 1, another known label 0, and
    // a code without a label ''.
    const state = titleOf(options, title, id)
    return state ? Number(state === yes) : ''
  }
  const lasting = (lines: unknown = []) =>
    (lines as ToldPart[]).map((one) => ({ ...one, is_so_far: one.is_long })) as Archive['staffWork']
  // The spread comes first, so that the converted fields below replace raw ones of the same name.
  return {
    ...(told as object as Archive),
    marriage: isSo('婚姻状况', '已婚', told.marriage),
    bred: isSo('生育状况', '已育', told.bred),
    native_place: asPlace([told.native_province_cn, told.native_city_cn], ''),
    census_register_area_cn: String(told.census_register_district_cn ?? ''),
    staffEducation: lasting(told.staffEducation),
    staffWork: lasting(told.staffWork),
    staffTraining: lasting(told.staffTraining),
  }
}

/** The line below the title. */
export const aboutOf = (told: Registration, options: HrOptions) =>
  Object.entries({
    入职部门: told.depart_cn,
    入职岗位: told.post?.post_name,
    入职日期: told.entry_time,
    试用期: titleOf(options, '试用时间', told.probation_type) ?? '无试用期',
  })
    .map(([what, text]) => `${what}：${text ?? ''}`)
    .join('　　')
