/*
 * Wraps the service's endpoints for a staff member's file: general and job data, rewards and
 * punishments, and periods of work. Reads pass their query to `httpGet` and changes pass their
 * body to `httpPost`. Nothing is caught or reshaped here, so a caller gets just what those two
 * helpers give, failures included.
 */
import type { Id } from '@bridge'
import type { HrLists } from '@/core/api/records.ts'
import { httpGet, httpPost } from '@/core/http.ts'
import type { Definitions } from './file/company-fields.ts'
import type { Employee, Job } from './file/job.ts'
import type { Reward, RewardCategory } from './file/rewards.ts'
import type { Period } from './file/work-history.ts'

/** `type` names the part of the file, and decides what comes with it. */
export const fetchStaffInfo = <T = { info: Employee }>(query: { type: number; staff_id: Id }) =>
  httpGet<T>('/desktop/hr.Staff/info', query)
/** `method` names what is changed. */
export const modifyStaff = (body: { method: number; staff_id: Id }) =>
  httpPost('/desktop/hr.Staff/modify', body)
/**
 * The two `custom` differ: the one inside `info` is a text, the one beside it holds the
 * definitions.
 */
export type JobReply = HrLists & { info: Job & { custom: string }; custom: Definitions }

export const fetchRewardPunishmentCategoryDic = () =>
  httpGet<{ category_list: RewardCategory[] }>('/desktop/hr.StaffRewardPunishment/categoryDic')
export const fetchStaffRewardPunishment = (query: { staff_id: Id }) =>
  httpGet<{ list: Reward[] }>('/desktop/hr.StaffRewardPunishment/staffRewardPunishment', query)
export const addStaffRewardPunishment = (body: Reward & { staff_id?: Id }) =>
  httpPost('/desktop/hr.StaffRewardPunishment/add', body)
export const editStaffRewardPunishment = (body: Reward) =>
  httpPost('/desktop/hr.StaffRewardPunishment/edit', body)

export const fetchStaffJobWorkList = (query: { staff_id: Id }) =>
  httpGet<{ list: Period[] }>('/desktop/hr.StaffJobWork/workList', query)
export const addStaffJobWork = (body: Period) => httpPost('/desktop/hr.StaffJobWork/add', body)
export const editStaffJobWork = (body: Period) => httpPost('/desktop/hr.StaffJobWork/edit', body)
/**
 * Needs only the id of the period, where adding and editing send a whole `Period`.
 */
export const deleteStaffJobWork = (body: { job_work_id: Id }) =>
  httpPost('/desktop/hr.StaffJobWork/delete', body)
