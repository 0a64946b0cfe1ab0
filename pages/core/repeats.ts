import { currentStaff } from './session.ts'

/**
 * When the answer to a call gets lost, nobody knows whether it was carried out, and whoever presses the button again
 * would make a second record. So a call that makes something new carries a random number, and as long as it isn't
 * answered, the same call carries the same one: the service knows it again.
 */
const unanswered = new Map<string, { call_number: string; triedAt: number }>()

/** Whoever asks for the same after this time wants it once more. */
const MEANT_ANEW = 60 * 60_000
/** Calls that do away with what another of the same part has made. */
const TAKES_BACK = /^(batch)?(del|remove|revoke|cancel|giveUp|unDiscuss|dissolve|quit|complete)|delete$/i

const withoutSlash = (address: string) => address.replace(/^\//, '')

const inWords = (body: object, passing: readonly string[]) =>
  JSON.stringify(
    body instanceof FormData
      ? [...body].map(([name, value]) =>
          value instanceof File ? [name, value.name, value.size, value.lastModified] : [name, value],
        )
      : { ...body, ...Object.fromEntries(passing.map((name) => [name, undefined])) },
  )

/**
 * The body with its number, unless the caller keeps numbers himself. Fields that are `passing`, such as the time of the
 * click, don't make it another call.
 */
export function numbered(address: string, body: object, passing: readonly string[]) {
  const what = [withoutSlash(address), currentStaff()?.staff_id, inWords(body, passing)].join(' ')
  const known = unanswered.get(what)
  const isSame = known && Date.now() - known.triedAt < MEANT_ANEW
  const call_number = isSame ? known.call_number : crypto.randomUUID()
  unanswered.set(what, { call_number, triedAt: Date.now() })
  return { sent: withNumber(body, call_number), answered: () => unanswered.delete(what) }
}

function withNumber(body: object, call_number: string): object {
  if (!(body instanceof FormData)) return { call_number, ...body }
  const form = new FormData()
  for (const [name, value] of body) form.append(name, value)
  form.append('call_number', call_number)
  return form
}

/**
 * The service has carried out a call. Whoever has changed or taken back something of the kind since, and then asks for
 * the same, wants it anew. Reading ends nothing: lists load by themselves as soon as the service is back.
 */
export function carriedOut(method: 'GET' | 'POST', address: string) {
  const [, part, call] = /^(.*\/)?(.*)$/.exec(withoutSlash(address))!
  const ended = TAKES_BACK.test(call!) ? part! : method === 'POST' && `${withoutSlash(address)} `
  for (const what of unanswered.keys()) if (ended && what.startsWith(ended)) unanswered.delete(what)
}
