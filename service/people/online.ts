/** What a person may tell others about himself. */
export const ONLINE_STATES = [
  { state: 1, name: '在线' },
  { state: 2, name: '忙碌' },
  { state: 3, name: '会议中' },
  { state: 4, name: '外出中' },
  { state: 5, name: '离开' },
]

export const onlineState = (state: number) =>
  ONLINE_STATES.find((one) => one.state === state) ?? ONLINE_STATES[0]!
