import { type GenericSchema, undefined_ } from 'valibot'

/** A page tells the host something; nothing comes back. */
export interface Notice<P = undefined> {
  readonly kind: 'notice'
  readonly name: string
  readonly payload: GenericSchema<unknown, P>
}

/** A page asks the host and awaits one reply. */
export interface Request<P = undefined, R = undefined> {
  readonly kind: 'request'
  readonly name: string
  readonly payload: GenericSchema<unknown, P>
  /** Only carries the type of the reply. */
  readonly reply?: R
}

/** The host tells one window, or several, something. */
export interface Push<P = undefined> {
  readonly kind: 'push'
  readonly name: string
  /** Only carries the type of the payload. */
  readonly payload?: P
}

/** The payload as an argument list, so that messages without one are sent without one. */
export type Payload<P> = [P] extends [undefined] ? [] : undefined extends P ? [payload?: P] : [payload: P]

/** What a host request answers: the result fields, or why there are none. */
export type Outcome<T = object> = ({ success: true } & T) | ({ success: false; error: string } & Partial<T>)

const nothing = undefined_()

export function notice(name: string): Notice
export function notice<P>(name: string, payload: GenericSchema<unknown, P>): Notice<P>
export function notice(name: string, payload: GenericSchema = nothing) {
  return { kind: 'notice', name, payload }
}

/** Declared as `request<Reply>()('name', payload)`: the reply's type is given, the payload's is inferred. */
export function request<R>() {
  function declare(name: string): Request<undefined, R>
  function declare<P>(name: string, payload: GenericSchema<unknown, P>): Request<P, R>
  function declare(name: string, payload: GenericSchema = nothing) {
    return { kind: 'request', name, payload }
  }
  return declare
}

export function push<P = undefined>(name: string): Push<P> {
  return { kind: 'push', name }
}
