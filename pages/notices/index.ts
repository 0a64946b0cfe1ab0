import { type Module, notBuilt } from '@/kit/module.ts'

export default {
  windows: { Payslip: notBuilt },
} satisfies Module
