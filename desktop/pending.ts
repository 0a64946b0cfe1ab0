/** Stands where the runtime is still being written. */
export function pending(): never {
  throw new Error('This part of the desktop runtime is still being written')
}
