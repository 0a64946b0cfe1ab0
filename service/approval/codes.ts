/** The codes that approvals carry on the wire. */

export const ApprovalType = {
  template: 0,
  onboarding: 321,
  regularisation: 322,
  jobChange: 323,
  resignation: 324,
  salarySetting: 326,
  salaryChange: 327,
  leave: 343,
  cardRepair: 344,
  goingOut: 345,
  businessTrip: 346,
  overtime: 347,
  staffing: 356,
  purchase: 362,
  requisition: 365,
  expense: 366,
  payment: 367,
  reward: 387,
  shiftChange: 388,
} as const
export type ApprovalType = (typeof ApprovalType)[keyof typeof ApprovalType]

export const ApprovalStatus = { running: 329, approved: 330, refused: 331, revoked: 332 } as const
export type ApprovalStatus = (typeof ApprovalStatus)[keyof typeof ApprovalStatus]
export const APPROVAL_STATUS_NAMES: Record<ApprovalStatus, string> = {
  329: '审批中',
  330: '审批通过',
  331: '审批拒绝',
  332: '审批撤销',
}

/** How the people of a step decide. */
export const Method = { inTurn: 1, anyOne: 2, all: 3 } as const
export type Method = (typeof Method)[keyof typeof Method]
export const METHOD_NAMES: Record<Method, string> = { 1: '依次审批', 2: '或签', 3: '会签' }

export const StepStatus = { waiting: 0, running: 1, passed: 2, refused: 3 } as const
export type StepStatus = (typeof StepStatus)[keyof typeof StepStatus]

/** Where a person stands who has to decide. */
export const PlaceStatus = {
  waiting: 0,
  deciding: 1,
  agreed: 2,
  refused: 3,
  revoked: 4,
  transferred: 5,
} as const
export type PlaceStatus = (typeof PlaceStatus)[keyof typeof PlaceStatus]
export const PLACE_STATUS_NAMES: Record<PlaceStatus, string> = {
  0: '',
  1: '审批中',
  2: '已同意',
  3: '已拒绝',
  4: '已撤销',
  5: '已转交',
}

/** How somebody came into a flow: as the leader, named, picked for a free place, or added by the applicant. */
export const Origin = { leader: 1, named: 2, picked: 3, added: -1 } as const
export type Origin = (typeof Origin)[keyof typeof Origin]
