import type { House } from './house.ts'
import { notices } from './notices/index.ts'

/** Every module of the service, in the order in which they are set up. */
export const modules: ((house: House) => void)[] = [notices]
