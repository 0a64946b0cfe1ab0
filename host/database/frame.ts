import type { Request } from '@bridge'
import { safeParse } from 'valibot'
import type { Store } from './store.ts'

/** What a request works on: the open store, and the employee and company that its file records belong to. */
export interface Open {
  store: Store
  staff: string | null
  company: string | null
}

interface Refusal {
  success: false
  error: string
}
/** Why a request does nothing. Some refusals carry result fields as well. */
export const refusal = <Fields extends object>(error: string, fields?: Fields) => ({
  success: false as const,
  error,
  ...fields,
})

type Fields<Reply> = Reply extends { success: true } ? Omit<Reply, 'success'> : never
type Answer<Reply> = Fields<Reply> | Refusal

/** One request as the host serves it. */
export interface Served {
  name: string
  answer(open: Open, payload: unknown): object | Promise<object>
}

/** A request that a function answers. */
export function serve<P, Reply>(
  request: Request<P, Reply>,
  run: (open: Open, input: P) => Answer<Reply> | Promise<Answer<Reply>>,
): Served {
  return {
    name: request.name,
    answer(open, payload) {
      const input = safeParse(request.payload, payload)
      return input.success ? run(open, input.output) : refusal(input.issues[0].message)
    },
  }
}

/** The same, where all that the function writes stays or none of it. */
export const together = <P, Reply>(
  request: Request<P, Reply>,
  run: (open: Open, input: P) => Answer<Reply>,
) => serve(request, (open, input) => open.store.together(() => run(open, input)))

/** What a statement can name: the payload's fields (a plain one is `@it`), the time and the identity. */
export const values = ({ staff, company }: Open, payload?: unknown) => ({
  ...(payload !== null && typeof payload === 'object' ? payload : { it: payload }),
  now: Date.now(),
  staff,
  company,
})

/** A request that is one statement which writes. */
export const serveChange = <P, Reply extends { changes?: number }>(request: Request<P, Reply>, sql: string) =>
  serve(request, (open, input) => {
    const { changes, lastInsertRowid } = open.store.sql(sql).run(values(open, input))
    return { changes, lastID: lastInsertRowid } as unknown as Fields<Reply>
  })

/** A request that is one statement which reads: all its rows, … */
export const serveRows = <P, Reply extends { data?: unknown[] }>(request: Request<P, Reply>, sql: string) =>
  serve(
    request,
    (open, input) => ({ data: open.store.sql(sql).all(values(open, input)) }) as unknown as Fields<Reply>,
  )

/** … or its only row, or null. */
export const serveRow = <P, Reply extends { data?: unknown }>(request: Request<P, Reply>, sql: string) =>
  serve(
    request,
    (open, input) =>
      ({ data: open.store.sql(sql).get(values(open, input)) ?? null }) as unknown as Fields<Reply>,
  )

/** A request about the records of the employee in his present company: without either, `otherwise` holds. */
export const owned = (served: Served, otherwise: object): Served => ({
  name: served.name,
  answer: (open, payload) =>
    open.staff === null || open.company === null ? otherwise : served.answer(open, payload),
})
