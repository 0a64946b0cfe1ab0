/** Choices count on from their first number. */
const from = (first: number, titles: string): Record<number, string> =>
  Object.fromEntries(titles.split(' ').map((title, index) => [first + index, title]))

/** Reasons, by the choice that they belong to. */
const REASONS: Record<number, Record<number, string>> = {
  81: from(201, '组织架构调整 个人申请 岗位不匹配 业务需要'),
  82: from(211, '绩效优秀 竞聘上岗 能力提升'),
  83: from(221, '绩效不达标 违反制度 岗位撤销'),
  141: from(241, '个人发展 薪资福利 家庭原因 身体原因 继续深造'),
  142: from(251, '试用期不合格 绩效不达标 违反公司制度 岗位撤销'),
  143: from(261, '合同到期不续签 退休 其他原因'),
}

const household = from(31, '本地城镇 本地农村 外地城镇 外地农村')

/**
 * Codes that people choose by name. Records keep the numbers, so a choice never changes its own. Some screens know
 * a dictionary by its place in this list, so new ones belong at the end.
 */
const DICTIONARIES = {
  民族: from(
    501,
    '汉族 蒙古族 回族 藏族 维吾尔族 苗族 彝族 壮族 布依族 朝鲜族 满族 侗族 瑶族 白族 土家族 哈尼族 哈萨克族 傣族 黎族 ' +
      '傈僳族 佤族 畲族 高山族 拉祜族 水族 东乡族 纳西族 景颇族 柯尔克孜族 土族 达斡尔族 仫佬族 羌族 布朗族 撒拉族 毛南族 ' +
      '仡佬族 锡伯族 阿昌族 普米族 塔吉克族 怒族 乌孜别克族 俄罗斯族 鄂温克族 德昂族 保安族 裕固族 京族 塔塔尔族 独龙族 ' +
      '鄂伦春族 赫哲族 门巴族 珞巴族 基诺族',
  ),
  政治面貌: from(21, '群众 共青团员 中共预备党员 中共党员 民主党派'),
  户籍性质: household,
  户口性质: household,
  学历情况: from(36, '第一学历 最高学历 其他学历'),
  学历: from(401, '初中及以下 高中 中专 大专 本科 硕士研究生 博士研究生'),
  学位: from(411, '无 学士 硕士 博士'),
  '关系(家人)': from(421, '父亲 母亲 配偶 子女 兄弟姐妹 其他'),
  入职登记状态: from(61, '未发送 已发送 已登记 已确认'),
  员工类型: from(43, '全职 兼职 实习 劳务派遣 劳务外包 退休返聘'),
  员工状态: from(52, '试用期 正式 待离职 已离职'),
  异动类型: { 81: '调岗', 82: '晋升', 83: '降级', 179: '转正', 385: '借调' },
  试用时间: from(69, '无试用期 一个月 两个月 三个月 四个月 五个月 六个月'),
  放弃入职原因: from(431, '已入职其他公司 薪资未达成一致 个人原因 岗位取消 其他'),
  证件类型: from(1, '居民身份证 港澳居民居住证 台湾居民居住证 护照 其他'),
  婚姻状况: from(5, '未婚 已婚 离异 丧偶'),
  生育状况: from(11, '未育 已育'),
  合同类型: from(
    101,
    '固定期限劳动合同 无固定期限劳动合同 以完成一定工作任务为期限的劳动合同 实习协议 劳务合同',
  ),
  合同期限: from(111, '六个月 一年 两年 三年 五年 十年'),
  合同状态: from(122, '生效中 已到期 未生效'),
  奖惩方式: from(131, '奖金 通报表扬 扣款 通报批评'),
  异动原因: { ...REASONS[81], ...REASONS[82], ...REASONS[83] },
  离职原因: from(141, '主动离职 被动离职 其他'),
  调薪原因: { ...from(151, '年度调薪 转正调薪 晋升调薪 岗位变动 特别调薪'), 172: '入职核定' },
}

export type DictionaryTitle = keyof typeof DICTIONARIES

interface DictionaryEntry {
  id: number
  dictionary_id: number
  /** The choice that it belongs to, or 0. */
  parent_id: number
  title: string
  /** The reasons that belong to it. */
  dictionary?: DictionaryEntry[]
}

const choices = (titles: Record<number, string>, parent_id = 0): DictionaryEntry[] =>
  Object.entries(titles).map(([key, title]) => {
    const id = Number(key)
    const reasons = REASONS[id] && choices(REASONS[id], id)
    return { id, dictionary_id: id, parent_id, title, ...(reasons && { dictionary: reasons }) }
  })

/** The names of a dictionary by their codes. */
export const titlesOf = (title: DictionaryTitle): Readonly<Record<number, string>> => DICTIONARIES[title]

/** What there is to choose from: `dictionary('员工类型')`. */
export const dictionary = (title: DictionaryTitle) => choices(DICTIONARIES[title])

/** The choices and, after them, the reasons that belong to them, for trees that are put together by `parent_id`. */
export const withReasons = (title: DictionaryTitle) =>
  dictionary(title).flatMap(({ dictionary: reasons = [], ...choice }) => [choice, ...reasons])

/** How people read the code of a record; empty without one. */
export function choiceTitle(title: DictionaryTitle, id: number): string {
  // Long lists ask for every row.
  if (!titles.has(title)) titles.set(title, new Map(withReasons(title).map((one) => [one.id, one.title])))
  return titles.get(title)!.get(id) ?? ''
}
const titles = new Map<DictionaryTitle, ReadonlyMap<number, string>>()

/** All dictionaries, as forms get them. */
export const dictionaries = () =>
  (Object.keys(DICTIONARIES) as DictionaryTitle[]).map((title) => ({ title, dictionary: dictionary(title) }))
