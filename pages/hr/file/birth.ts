const ANIMALS = [...'猴鸡狗猪鼠牛虎兔龙蛇马羊']
const SIGNS = '魔羯 水瓶 双鱼 牡羊 金牛 双子 巨蟹 狮子 处女 天秤 天蝎 射手 魔羯'.split(' ')
/** The first day of each month's second sign. */
const SECOND = [20, 19, 21, 21, 21, 22, 23, 23, 23, 23, 22, 22]

/** What a birthday says of somebody: his age, and what people like to know beside it. Nothing without one. */
export function aboutBirth(birth: string | undefined, today = new Date()) {
  const [year, month, day] = (birth ?? '').split('-').map(Number)
  if (!year || !month || !day) return undefined
  const isToCome = today.getMonth() + 1 < month || (today.getMonth() + 1 === month && today.getDate() < day)
  return {
    age: today.getFullYear() - year - Number(isToCome),
    generation: `${String(year).slice(-2)}后`,
    animal: ANIMALS[year % 12]!,
    sign: SIGNS[day >= SECOND[month - 1]! ? month : month - 1]!,
  }
}
