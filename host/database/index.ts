/*
 * Creates the app's database service over the `database` folder in the user data directory and
 * exports its members.
 */
import { join } from 'node:path'
import { app } from '../../desktop/index.ts'
import { DatabaseService } from './service.ts'

const service = new DatabaseService(() => join(app.getPath('userData'), 'database'))

export const { registerIpcHandlers, switchUserDatabase, closeDatabase, copiesToKeep } = service
export type { Registry } from './service.ts'
