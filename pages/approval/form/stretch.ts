import { date, dateTime, type Field, shown } from '@/kit/form/fields.ts'
import type { Filling } from './request-form.ts'

/** Some time from one moment to another. How long it is, the service counts. */
export interface RequestedStretch {
  start_time: string
  end_time: string
  /** Shown only. */
  duration?: undefined
}

interface Ends<R> {
  /** Whole days, not moments. */
  inDays?: boolean
  /** What the end is called, unless only “结束时间”. */
  endName?: string
  /** What is said while an end is missing: "请选择…" unless a form has words of its own. */
  missing?(name: string): string
  /** What is asked for beside an end. */
  beside?: Partial<Record<'start_time' | 'end_time', Field<R>>>
}

/**
 * When a stretch begins and ends, and its length. `what` is put before the names of the ends where they stand alone.
 *
 *     fields: (filling) => [...stretch<Errand>(filling, '外出'), notes('remarks', '外出事由')],
 *     duration: ({ record }) => endsOf(record),
 *     flow: byLength,
 */
export function stretch<R extends RequestedStretch>(
  { duration, label }: Pick<Filling<R>, 'duration' | 'label'>,
  what: string,
  { inDays = false, endName = '结束时间', missing, beside }: Ends<R> = {},
): Field<R>[] {
  const end = (key: 'start_time' | 'end_time', alone: string, name = alone) => {
    const called = label(key, what + alone)
    const placeholder = `请选择${called}`
    return (inDays ? date : dateTime)<R>(key, name, {
      required: missing?.(called) ?? placeholder,
      placeholder,
      beside: beside?.[key],
    })
  }
  return [
    end('start_time', '开始时间'),
    end('end_time', '结束时间', endName),
    shown('duration', inDays ? '时长(天)' : '时长(小时)', {
      show: () => String((inDays ? duration.day : duration.hour) ?? ''),
    }),
  ]
}

export const endsOf = ({ start_time, end_time }: RequestedStretch) => ({ start_time, end_time })

/** Who approves depends on how long it is. */
export const byLength = ({ duration: { hour, day } }: Pick<Filling<object>, 'duration'>) =>
  hour === undefined && day === undefined ? undefined : { time: hour, day }
