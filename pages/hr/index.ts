/*
 * Declares the personnel module: its pages, its place in the navigation and the windows it offers
 * by name. The pages are children of one `hr` page, which has the frame as its component.
 * Components are given as functions around a dynamic import, so their code is loaded only once
 * such a function is called. `satisfies` checks the object against `Module` and still keeps its
 * exact type.
 */
import { type Module, page } from '@/kit/module.ts'

export default {
  pages: [
    page('hr', 'Hr', () => import('./frame/HrFrame.vue'), {
      children: [
        page('roster', 'Roster', () => import('./roster/Roster.vue')),
        page('selfhelp', 'SelfHelp', () => import('./self-service/SelfService.vue')),
        page('applicantsList', 'ApplicantsList', () => import('./applicants/Applicants.vue')),
        page('entry', 'Entry', () => import('./entry/Entry.vue')),
        page('Configuration', 'Configuration', () => import('./registration/Configuration.vue')),
        page('sendEntryInvite', 'sendEntryInvite', () => import('./entry/Invitations.vue')),
        page('entrylist', 'entrylist', () => import('./entry/Matters.vue')),
        page('straight', 'Straight', () => import('./regularising/Beginners.vue')),
        page('regularBatch', 'regularBatch', () => import('./regularising/NobodyChosen.vue')),
        page('manageRegular', 'manageRegular', () => import('./regularising/RegularisationPage.vue')),
        page('different', 'Different', () => import('./changes/Changes.vue')),
        page('transfer', 'Transfer', () => import('./changes/Transfer.vue')),
        page('resign', 'Resign', () => import('./leaving/Leaving.vue')),
        page('care', 'Care', () => import('./care/Care.vue')),
        page('contract', 'Contract', () => import('./contracts/Contracts.vue')),
      ],
    }),
  ],
  kept: ['HR'],
  navigation: [{ place: 4, path: '/hr', name: 'Hr', label: '智能人事', image: '02' }],
  windows: {
    // The keys are the names of the windows, and `perRecord` below repeats two of them, this one
    // and `PrintDownload`, with the id fields that belong to each. Rename a key in both places.
    EmpPrintDetail: () => import('./print/ArchivePrint.vue'),
    // Window names don't follow the components: `FixedSalary` loads `SetSalary`, while the similar
    // `SalaryFixing` loads `ChangeSalary`. Go by the import when looking for one.
    FixedSalary: () => import('./pay/SetSalary.vue'),
    SalaryFixing: () => import('./pay/ChangeSalary.vue'),
    SetSalaryTemplate: () => import('./pay/SalaryTemplates.vue'),
    EntryForm: () => import('./entry/EntryForm.vue'),
    InductionDetail: () => import('./registration/RegistrationRecord.vue'),
    PrintDownload: () => import('./registration/PrintForm.vue'),
    ManageTransfer: () => import('./changes/ChangeForm.vue'),
    ManageRegForm: () => import('./regularising/RegularisationForm.vue'),
    ManageRegFormList: () => import('./regularising/RegularisationList.vue'),
    Fordeoarture: () => import('./leaving/ResignationForm.vue'),
    DepartureSafetyCheck: () => import('./leaving/DepartureCheck.vue'),
    UseTemplate: () => import('./signing/UseTemplate.vue'),
  },
  perRecord: {
    EmpPrintDetail: ['staff_id', 'staff_employee_id', 'id'],
    PrintDownload: ['staff_employee_id', 'staff_id', 'batch_id', 'id'],
  },
} satisfies Module
