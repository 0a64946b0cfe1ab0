import type { NavItem } from './navigation.ts'

/** The modules of the main window. Everybody sees all of them. */
export const navItems: readonly NavItem[] = [
  entry('/message', 'Message', '消息', '00'),
  entry('/dashboard', 'Dashboard', '工作台', '01'),
  entry('/approval', 'Approval', 'OA审批', '03'),
  entry('/hr', 'Hr', '智能人事', '02'),
  entry('/workAttendance', 'WorkAttendance', '智能考勤', '05'),
  entry('/addressBook', 'AddressBook', '通讯录', '06'),
  {
    ...entry('/more', 'More', '更多', '07'),
    isCollapse: true,
    children: [
      { path: '/knowledgeManagement', name: 'KnowledgeManagement', label: '日志汇报' },
      { path: '/questionnaire', name: 'Questionnaire', label: '智能填表' },
      { path: '/customerInstitutionNew', name: 'CustomerInstitutionNew', label: '企业制度' },
      { path: '/customerNoticeNew', name: 'CustomerNoticeNew', label: '企业公告' },
      { path: '/enterpriseApplications', name: 'EnterpriseApplications', label: '企业应用' },
      { path: '/SettingUp', name: 'SettingUp', label: '设置' },
    ],
  },
]

function entry(path: string, name: string, label: string, image: string): NavItem {
  return { path, name, label, icon: `icon_left_${image}_a.png`, icon_a: `icon_left_${image}.png` }
}

/** Views that stay as they were left, by the names that they declare. */
export const keptViews = [
  'Message',
  'Dashboard',
  'Performance',
  'Questionnaire',
  'EnterpriseApplications',
  'KnowledgeManagement',
  'CustomerInstitutionNew',
  'CustomerNoticeNew',
  'SettingUp',
]
