import { app } from '../desktop/index.ts'
import { loadEnvironment } from './environment.ts'

loadEnvironment()

if (app.requestSingleInstanceLock()) {
  // The browser starts while the rest of the host is read.
  const [{ start }] = await Promise.all([import('./start.ts'), app.whenReady()])
  start()
} else app.exit(0)
