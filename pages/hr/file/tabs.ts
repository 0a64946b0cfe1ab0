import type { Component } from 'vue'
import Contact from './Contact.vue'
import StaffContracts from './StaffContracts.vue'
import Moves from './Moves.vue'
import OnJob from './OnJob.vue'
import OperationLog from './OperationLog.vue'
import Overview from './Overview.vue'
import Papers from './Papers.vue'
import Personal from './Personal.vue'
import Wages from './Wages.vue'
import Tax from './Tax.vue'

/**
 * The tabs of an employee's file, by the numbers that the service knows their parts by. The first shows what the file
 * itself begins with.
 */
export const tabs = [
  { name: '0', label: '概览', part: Overview as Component },
  { name: '1', label: '在职信息', part: OnJob as Component },
  { name: '2', label: '个人信息', part: Personal as Component },
  { name: '3', label: '联系信息', part: Contact as Component },
  { name: '4', label: '工资社保', part: Wages as Component },
  { name: '9', label: '个税信息', part: Tax as Component },
  { name: '5', label: '合同信息', part: StaffContracts as Component },
  { name: '6', label: '材料附件', part: Papers as Component },
  { name: '7', label: '异动记录', part: Moves as Component },
  { name: '8', label: '操作记录', part: OperationLog as Component },
] as const
export type StaffFileTab = (typeof tabs)[number]['name']
