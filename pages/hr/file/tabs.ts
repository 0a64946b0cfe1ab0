import type { Component } from 'vue'
import Contact from './Contact.vue'
import OnJob from './OnJob.vue'
import Personal from './Personal.vue'
import Wages from './Wages.vue'

/** The tabs of an employee's file, by the numbers that the service knows their parts by. */
export const tabs = [
  { name: '1', label: '在职信息', part: OnJob as Component },
  { name: '2', label: '个人信息', part: Personal as Component },
  { name: '3', label: '联系信息', part: Contact as Component },
  { name: '4', label: '工资社保', part: Wages as Component },
] as const
export type StaffFileTab = (typeof tabs)[number]['name']
