import type { ApprovalRow } from '../types.ts'

const DECIDING = 1

/** Who has to decide now. */
export const currentDecider = ({ curr_approval_list = [] }: ApprovalRow) =>
  curr_approval_list.find(({ approval_status }) => Number(approval_status) === DECIDING)?.real_name || '--'

/** Who has decided; where an administrator did it for somebody, what he wrote. */
export const earlierDeciders = ({ staffApprovalCcBy = [], history_by }: ApprovalRow) =>
  staffApprovalCcBy.find(({ is_hr_handle }) => Number(is_hr_handle) === 1)?.approval_opinion ||
  history_by ||
  '--'
