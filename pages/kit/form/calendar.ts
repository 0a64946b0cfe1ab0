/**
 * How calendars open: by a press or a key, not as soon as the cursor is there. One that fits on no side of its field lies
 * over that, not beyond the window's edge.
 */
export const calendar = {
  automaticDropdown: false,
  popperOptions: {
    modifiers: [{ name: 'preventOverflow', options: { altAxis: true, tether: false, padding: 8 } }],
  },
}

/** A calendar from which the first and the last day of a stretch are chosen. */
export const dayRange = {
  ...calendar,
  type: 'daterange',
  rangeSeparator: '至',
  startPlaceholder: '开始日期',
  endPlaceholder: '结束日期',
} as const
