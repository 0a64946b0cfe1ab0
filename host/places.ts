import { join } from 'node:path'

/** The built client. Every script of the host lies in a folder right below it. */
export const clientFolder = join(import.meta.dirname, '..')
/** The pages that ship with the client. */
export const pageEntry = join(clientFolder, 'index.html')
