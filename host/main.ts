import { launch } from '../desktop/launch.ts'
import { loadEnvironment } from './environment.ts'
import { primaryAddress, webPreferences, windowConfigs } from './windows/config.ts'

loadEnvironment()

// The browser opens the sign-in window while the rest of the host is read.
const { route, width, height } = windowConfigs.login
launch({ url: primaryAddress(route), preload: webPreferences?.preload, width, height })
await import('./start.ts')
