import dayjs from 'dayjs'

/** Two ends of a stretch of time. */
export interface TimeEnds {
  startTime: string
  endTime: string
}

/** Designed formats are either this one or go to the minute. */
export const isInDays = (format: string | undefined) => format === 'yyyy-MM-dd'

/** How long it takes, in words; the first and the last of whole days both count. */
export function computeDurationText({ startTime, endTime }: TimeEnds, inDays: boolean): string {
  if (!startTime || !endTime || endTime < startTime) return ''
  const [start, end] = [dayjs(startTime), dayjs(endTime)]
  if (inDays) return `${end.diff(start, 'day') + 1}天`
  const minutes = end.diff(start, 'minute')
  const parts = [
    [Math.floor(minutes / 1440), '天'],
    [Math.floor(minutes / 60) % 24, '小时'],
    [minutes % 60, '分钟'],
  ] as const
  return parts.map(([count, unit]) => (count ? `${count}${unit}` : '')).join('') || '0分钟'
}
