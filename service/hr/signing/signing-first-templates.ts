/** A place in a template that is filled in for each contract. */
interface Blank {
  key: string
  name: string
  /** What usually stands there. */
  value: string
}
interface FirstTemplate {
  template_name: string
  contract_type: number
  /** Clauses, one a line; what begins with "#" is a heading, and `{post}` the place of a blank. */
  content: string
  /** What the company fills in before it goes out, and what the employee does before he signs. */
  keys: Blank[]
  answers: Blank[]
  /** The company's seal follows by itself once he has signed. */
  initiator_auto_sign: number
}

const blank = (key: string, name: string, value = ''): Blank => ({ key, name, value })
const place = blank('place', '工作地点', '上海市')
const pay = blank('pay', '月工资（元）')
const post = blank('post', '工作岗位')

const WORK = `# 工作内容和地点
乙方同意根据甲方工作需要，担任{post}岗位工作，工作地点为{place}。
# 劳动报酬
甲方每月以货币形式支付乙方工资，月工资为{pay}元（税前）。`
const DUTIES = `# 工作时间和休息休假
甲方安排乙方执行标准工时制度，依法安排乙方休息休假。
# 社会保险
甲乙双方按照国家和地方有关规定参加社会保险，缴纳社会保险费。`

/** What a company begins with, the oldest first. */
export const firstTemplates: FirstTemplate[] = [
  {
    template_name: '劳务合同',
    contract_type: 105,
    content: `# 服务内容
乙方为甲方提供劳务服务，具体内容由双方另行约定。`,
    keys: [],
    answers: [],
    initiator_auto_sign: 1,
  },
  {
    template_name: '无固定期限劳动合同',
    contract_type: 102,
    content: `${WORK}\n${DUTIES}`,
    keys: [post, place, pay],
    answers: [],
    initiator_auto_sign: 0,
  },
  {
    template_name: '实习协议',
    contract_type: 104,
    content: `# 实习安排
甲方安排乙方在{post}岗位实习，实习期间每月发放津贴{pay}元。
# 学校和联系人
乙方就读于{school}。如遇紧急情况，甲方可联系{contact}。`,
    keys: [blank('post', '实习岗位'), blank('pay', '实习津贴（元/月）', '3000')],
    answers: [blank('school', '就读学校'), blank('contact', '紧急联系人及电话')],
    initiator_auto_sign: 0,
  },
  {
    template_name: '固定期限劳动合同',
    contract_type: 101,
    content: `${WORK}
${DUTIES}
# 送达
甲方的送达地址为{company_address}，乙方的送达地址为{address}。按上述地址寄出的文件视为送达。`,
    keys: [
      post,
      place,
      pay,
      blank('company_address', '甲方送达地址（公司）'),
      blank('address', '乙方送达地址（员工）'),
    ],
    answers: [],
    initiator_auto_sign: 1,
  },
]
