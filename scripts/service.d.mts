export function endpoints(origin: string): NodeJS.ProcessEnv
export function originOf(port: number | string): string
export function useService(port: number | string): Promise<void>
