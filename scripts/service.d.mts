/**
 * Types how a client finds the built-in service, asks what listens there and keeps it running;
 * `originOf` gives the origin that `endpoints` and `nameOf` take.
 */
export function endpoints(origin: string): NodeJS.ProcessEnv
export function originOf(port: number | string): string
/** Undefined when nothing listens there. */
export function nameOf(origin: string): Promise<string | undefined>
export function useService(port: number | string): Promise<void>
