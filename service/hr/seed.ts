/*
 * Makes up the work history of one employee from his post and entry date. `POSTS` supplies the
 * texts and decides whether he gets one period or two, and each period then becomes a full record
 * with the duty and skill of its own post.
 */
import type { Staff } from '../people/directory.ts'

/** By post: what people do there, what they are good at, and the post that the longest-serving began in. */
const POSTS: Record<string, [duty: string, skill: string, before?: string]> = {
  总经理: ['主持公司全面经营，制定年度目标并推动落实', '战略规划、团队管理'],
  总经理助理: ['协调各部门重点事项，跟进总经理办公会决议', '沟通协调、公文写作', '行政专员'],
  研发总监: ['负责研发中心的技术规划、预算和人才培养', '技术规划、研发管理', '开发经理'],
  系统架构师: ['设计核心系统架构，评审关键技术方案', '分布式系统、性能优化', '后端工程师'],
  算法工程师: ['训练和优化推荐与预测模型，支持产品上线', '机器学习、数据分析'],
  开发经理: ['安排开发迭代，把控代码质量和交付进度', '项目管理、代码评审', '后端工程师'],
  前端工程师: ['开发和维护客户端界面，改进使用体验', '组件设计、交互实现'],
  后端工程师: ['开发业务接口，维护数据库和线上服务', '接口设计、数据库调优'],
  测试经理: ['制定测试策略，组织版本验收', '质量体系、自动化测试', '测试工程师'],
  测试工程师: ['编写并执行测试用例，跟踪缺陷直到关闭', '用例设计、接口测试'],
  产品总监: ['规划产品路线，协调研发与市场的优先级', '产品规划、用户研究', '产品经理'],
  产品经理: ['收集需求，撰写产品方案并跟进上线效果', '需求分析、原型设计'],
  产品顾问: ['为重点客户提供产品咨询和方案评审', '行业咨询、方案设计'],
  界面设计师: ['负责客户端和官网的视觉与交互设计', '视觉设计、设计规范'],
  销售总监: ['制定销售策略，完成年度销售目标', '大客户销售、团队激励', '大区经理'],
  大区经理: ['管理华东大区的渠道和客户经理', '渠道管理、商务谈判', '客户经理'],
  客户经理: ['开发并维护区域客户，跟进合同和回款', '客户开发、商务谈判'],
  市场专员: ['策划市场活动，维护公司宣传内容', '活动策划、文案写作'],
  客服主管: ['管理客服团队，处理重大客户投诉', '服务管理、危机处理', '客服专员'],
  客服专员: ['解答客户咨询，记录并转交问题', '客户沟通、问题归类'],
  实施工程师: ['为客户安装部署系统并培训使用人员', '系统部署、用户培训'],
  财务经理: ['负责核算、预算和资金管理', '财务分析、税务筹划', '会计'],
  会计: ['处理日常账务，编制月度报表', '账务处理、报表编制'],
  行政主管: ['管理办公场地、资产和行政采购', '资产管理、供应商管理', '行政专员'],
  人事经理: ['负责人力资源规划、制度建设和员工关系', '劳动法规、组织发展', '招聘专员'],
  招聘专员: ['发布职位，筛选简历并组织面试', '人才搜寻、面试评估'],
  薪酬专员: ['核算工资社保，维护薪酬数据', '薪酬核算、数据分析'],
}

/** Where somebody has worked in the company; whoever began in another post rose from it after three years. */
export function workedHere({ staff_id, entry_date, depart_name, post_name }: Staff) {
  // A post that is not in the table, or has no third entry, leaves `before` undefined and gives a
  // single period.
  const [, , before] = POSTS[post_name] ?? []
  const year = Number(entry_date.slice(0, 4)) + 3
  // The present post comes first and has no end. A 财务经理 who entered on 2016-05-09 gets that post
  // from 2019-01-01, and 会计 from 2016-05-09 to 2018-12-31, so the periods meet without a gap.
  const periods = before
    ? [
        { post: post_name, start_date: `${year}-01-01`, end_date: '', is_long: 1 },
        { post: before, start_date: entry_date, end_date: `${year - 1}-12-31`, is_long: 0 },
      ]
    : [{ post: post_name, start_date: entry_date, end_date: '', is_long: 1 }]
  return periods.map((period) => {
    // Looked up by the period's post, not the employee's, so the earlier period describes the
    // earlier work. Unknown posts get general office texts.
    const [duty, skill] = POSTS[period.post] ?? ['协助完成部门日常工作', '办公软件']
    // Only a period that has ended carries an evaluation.
    const evaluate = period.is_long ? '' : '工作认真负责，胜任岗位要求'
    return {
      staff_id,
      department: depart_name,
      achievements: '',
      honor: '',
      ...period,
      duty,
      skill,
      evaluate,
    }
  })
}
