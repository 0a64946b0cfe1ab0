/**
 * Types the machine's setup: `prepare` installs what `buildIfChanged` then needs.
 */
export const root: string
export const dist: string
export function prepare(): void
export function buildIfChanged(): void
export function browser(): string | undefined
