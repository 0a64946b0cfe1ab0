/** What stands where nothing is open: a picture and a word for the part of the day. */
interface Slot {
  from: number
  to: number
  picture: string
  texts: readonly string[]
}
export const GREETING_SLOTS: readonly Slot[] = [
  {
    from: 6,
    to: 11,
    picture: '4.gif',
    texts: [
      '每一个元气满满的上午，都是你高效开局的序章，冲！',
      '上午的每一份专注，都在为全天的成果蓄力，加油！',
      '抓住黄金上午，把目标拆解成每一步行动，必胜！',
      '清晨的努力，是全天好运的开始，加油打工人！',
      '上午高效开局，今日 KPI 稳了！加油💪',
    ],
  },
  {
    from: 11,
    to: 13,
    picture: '2.gif',
    texts: [
      '好好充电的中午，是下午高效的底气，好好休息哦！',
      '午间的片刻休整，是为了更好地出发，加油！',
      '吃饱喝足，满血复活，下午继续冲！',
      '午安，为下午的战斗储备满满的能量！',
      '午间好好休息，下午效率拉满✨',
    ],
  },
  {
    from: 13,
    to: 18,
    picture: '3.gif',
    texts: [
      '每一个坚持的下午，都是你离目标更近的一步，加油！',
      '下午的每一份坚守，都在为最终的结果加分，冲！',
      '稳住下午的节奏，把效率拉满，胜利就在前方！',
      '告别午后疲惫，用专注收尾今日的每一项任务，加油！',
      '坚持住下午，离目标又近一步！冲🚀',
    ],
  },
  {
    from: 18,
    to: 24,
    picture: '1.gif',
    texts: [
      '每一个加班的夜晚，都在为未来的自己铺路，辛苦了！',
      '深夜的每一份付出，都不会被辜负，加油！',
      '收尾今日的工作，为明天的自己攒满底气，辛苦了！',
      '夜晚的坚守，是成长最快的时刻，加油！',
      '加班辛苦了，每一份付出都有回报🌟',
    ],
  },
]

/** The hours after midnight still belong to the evening. */
export const slotAt = (hour: number) =>
  GREETING_SLOTS.find(({ from, to }) => from <= hour && hour < to) ?? GREETING_SLOTS.at(-1)!
