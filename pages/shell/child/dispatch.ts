import type { Component } from 'vue'

type Window = () => Promise<{ default: Component }>

/** Stands in for the windows of modules that aren't there yet; a module swaps its rows. */
const notBuilt: Window = () => import('@/kit/NotBuilt.vue')

/** What each child window shows, by the name that its opener gives. Case matters. */
export const windows: Readonly<Record<string, Window>> = {
  // The frame.
  Organization: () => import('@/kit/organization/Organization.vue'),
  Join: () => import('../company/Join.vue'),
  ExtWeb: () => import('../web/ExtWeb.vue'),
  Diligence: () => import('../web/Diligence.vue'),
  BusinessCard: () => import('@/kit/people/BusinessCard.vue'),
  CPassword: () => import('../account/Password.vue'),
  CPhoneNumber: () => import('../account/PhoneNumber.vue'),
  Logout: () => import('../account/Logout.vue'),
  Changelog: () => import('../web/Changelog.vue'),

  // Chat.
  AddFriend: () => import('@/addressBook/AddFriend.vue'),
  QrCode: () => import('@/chat/groups/QrCard.vue'),
  Initiate: () => import('@/chat/groups/NewGroup.vue'),
  Records: () => import('@/chat/records/Records.vue'),
  Person: () => import('@/chat/groups/Members.vue'),
  RequestsList: () => import('@/chat/groups/JoinRequests.vue'),
  Forward: () => import('@/chat/forward/Forward.vue'),
  DrawerReplySetting: () => import('@/chat/phrases/PhraseSettings.vue'),

  // Approvals, notices and the workbench.
  Approval: () => import('@/approval/detail/ApprovalWindow.vue'),
  RelationApproval: notBuilt,
  Myhistoryapproval: notBuilt,
  Payslip: notBuilt,
  Customize: notBuilt,
  AnswerDetails: notBuilt,

  // Personnel and attendance.
  EmpPrintDetail: notBuilt,
  FixedSalary: notBuilt,
  SalaryFixing: notBuilt,
  SetSalaryTemplate: notBuilt,
  EntryForm: notBuilt,
  InductionDetail: notBuilt,
  PrintDownload: notBuilt,
  ManageTransfer: notBuilt,
  ManageRegForm: notBuilt,
  ManageRegFormList: notBuilt,
  Fordeoarture: notBuilt,
  DepartureSafetyCheck: notBuilt,
  UseTemplate: notBuilt,
  AttendanceGroup: notBuilt,
}
