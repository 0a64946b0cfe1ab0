/*
 * Describes the request for a new employee: what the form may choose from, and how the answers
 * become lines. Choices go out as entries with ids, the form sends ids back, and read looks the
 * names up in the same lists. Post categories and regions are flat lists whose entries point to
 * their parent by pid. Before building lines, read checks that the department is of the
 * applicant's company and that pay is settled.
 */
import { refuse } from '../../frame.ts'
import { asPlace, regionNames, regions } from '../../ground/regions.ts'
import { must, num, orDate, orNum, orText } from '../../input.ts'
import { ApprovalType } from '../codes.ts'
import { type RequestMeans, requestType } from './request.ts'

/**
 * Splits at single spaces, so a name can't contain one. Ids are positions from 1, which leaves 0
 * free for no choice; adding a name at the end keeps the others' ids.
 */
const list = (names: string) => names.split(' ').map((name, index) => ({ id: index + 1, name }))
const NATURES = list('全职 兼职 实习 劳务派遣')
const EDUCATION = list('不限 大专 本科 硕士 博士')
const EXPERIENCE = list('不限 应届生 1-3年 3-5年 5-10年 10年以上')

const CATEGORIES: Record<string, Record<string, string>> = {
  技术: { 软件开发: '后端开发 前端开发 移动开发 测试 运维', 人工智能: '算法 数据分析 数据标注' },
  产品与设计: { 产品: '产品经理 产品运营', 设计: '视觉设计 交互设计' },
  市场与销售: { 销售: '销售代表 大客户经理 销售支持', 市场: '市场策划 品牌公关 新媒体运营' },
  职能: { 人事行政: '招聘 薪酬绩效 行政', 财务: '会计 出纳 审计' },
}
/** Categories of posts, each with the one that it belongs to; the uppermost have 0. */
const postCategories = Object.entries(CATEGORIES).flatMap(([name, within], top) => {
  // Ids tell the level: the second top category is 20000, its second group 20200 and that group's
  // second post 20202. A group has room for 99 posts; the hundredth would take the next group's
  // id.
  const id = (top + 1) * 10_000
  return [
    { id, pid: 0, name },
    ...Object.entries(within).flatMap(([group, posts], at) => [
      { id: id + (at + 1) * 100, pid: id, name: group },
      ...list(posts).map((post) => ({
        id: id + (at + 1) * 100 + post.id,
        pid: id + (at + 1) * 100,
        name: post.name,
      })),
    ]),
  ]
})

const nameIn = (entries: { id: number; name: string }[], id: number) =>
  entries.find((one) => one.id === id)?.name ?? ''
/**
 * Zero counts as not given: 25 and 35 read '25-35岁', 25 and 0 read '25-岁', and two zeros read ''.
 */
const between = (from: number, to: number, unit: string) =>
  from || to ? `${from || ''}-${to || ''}${unit}` : ''

/** A department asks for somebody new. */
export const staffing = ({ people }: RequestMeans) =>
  requestType({
    type: ApprovalType.staffing,
    call: 'sendEmploymentNeeds',
    fields: {
      depart_id: num,
      post_name: must('请输入职位名称'),
      organization_type: num,
      post_type: num,
      /** The ids of its path, joined by points. */
      post_category: must('请选择职位类别'),
      job_highlights_cn: orText(),
      work_province: num,
      work_city: orNum(),
      work_area: orNum(),
      min_wage: orNum(),
      max_wage: orNum(),
      is_discuss_personally: orNum(),
      education: orNum(),
      experience: orNum(),
      sex_cn: orText(),
      recruit_num: orNum(),
      min_age: orNum(),
      max_age: orNum(),
      report_date: orDate,
      position_describe: must('请输入职位描述'),
      reasons: orText(),
    },
    // Regions are renamed from code and pcode to id and pid, the shape postCategories has already.
    settings: () => ({
      jobs_nature: NATURES,
      education: EDUCATION,
      experience: EXPERIENCE,
      post_category: postCategories,
      category_district: regions().map(({ code: id, pcode: pid, name }) => ({ id, pid, name })),
    }),
    into: ({ depart_id }) => depart_id,
    read(form, staff) {
      // Unless pay is left to be discussed, both wages must be given, and a 0 counts as missing.
      // When it is open, the line reads '面议' even if wages were sent. For the post category the
      // last id of the path decides: '20000.20200.20202' gives '交互设计'. Unknown ids leave a blank
      // there and for education and experience, but an unknown post type is refused.
      const { depart_id, organization_type, is_discuss_personally: isOpen, min_wage, max_wage } = form
      const department = people.department(depart_id)
      if (department?.customer_id !== staff.customer_id) refuse('请选择用人部门')
      if (!isOpen && !(min_wage && max_wage)) refuse('请完成薪资待遇')
      const place = regionNames([form.work_province, form.work_city, form.work_area])
      return {
        condition: { depart_id, organization_type },
        lines: [
          ['applicant_name', '申请人（员工姓名）', staff.real_name],
          ['depart_id', '用人部门', department.depart_name],
          ['post_name', '职位名称', form.post_name],
          ['organization_type', '编制类型', organization_type === 2 ? '编制外' : '编制内'],
          ['post_type', '职位类型', nameIn(NATURES, form.post_type) || refuse('请选择职位类型')],
          ['post_category', '职位类别', nameIn(postCategories, Number(form.post_category.split('.').at(-1)))],
          ['job_highlights_cn', '职位亮点', form.job_highlights_cn],
          ['work_addr', '工作地区', asPlace(place, '/')],
          ['wage', '薪资待遇', isOpen ? '面议' : between(min_wage, max_wage, '元/月')],
          ['education', '学历限制', nameIn(EDUCATION, form.education)],
          ['experience', '经验限制', nameIn(EXPERIENCE, form.experience)],
          ['sex', '性别', form.sex_cn],
          ['recruit_num', '招聘人数', form.recruit_num || ''],
          ['age', '年龄要求', between(form.min_age, form.max_age, '岁')],
          ['report_date', '到岗时间', form.report_date],
          ['position_describe', '职位描述', form.position_describe],
          ['reasons', '招聘原因', form.reasons],
        ],
      }
    },
  })
