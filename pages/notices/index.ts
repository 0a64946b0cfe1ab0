/*
 * Offers the `Payslip` window, whose panel loads once it is asked for.
 */
import type { Module } from '@/kit/module.ts'

export default {
  windows: { Payslip: () => import('./payslip/PaySlipPanel.vue') },
} satisfies Module
