import type { Component } from 'vue'
import OnJob from './OnJob.vue'

/** The tabs of an employee's file, by the numbers that the service knows their parts by. */
export const tabs = [{ name: '1', label: '在职信息', part: OnJob as Component }] as const
export type StaffFileTab = (typeof tabs)[number]['name']
