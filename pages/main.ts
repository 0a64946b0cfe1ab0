/*
 * Starts the page: it runs the set-up calls of the core and kit modules, then creates the Vue app
 * with its router and mounts it on `#app`. The set-up comes before the mount, so those calls have
 * been made when the first component is drawn.
 */
import './styles/theme.css'
import { createApp } from 'vue'
import App from './shell/App.vue'
import { limitFields } from './core/lengths.ts'
import { printElement } from './core/print.ts'
import { applyUiTheme } from './core/settings.ts'
import { steadyDialogs } from './kit/dialogs/steady.ts'
import { offerTextMenu } from './kit/dialogs/text-menu.ts'
import { takeDates } from './kit/form/date-enter.ts'
import { beginInDialogs } from './kit/form/first-field.ts'
import { takeFirstFound } from './kit/form/first-found.ts'
import { readTypedTimes, writeOverTimes } from './kit/form/typed-times.ts'
import { goOnInLists } from './kit/list/go-on.ts'
import { router } from './shell/router.ts'

applyUiTheme()
limitFields()
beginInDialogs()
takeFirstFound()
takeDates()
readTypedTimes()
writeOverTimes()
goOnInLists()
steadyDialogs()
offerTextMenu()
const app = createApp(App).use(router)
// Hung on before the mount, so that templates can call `$print` from their first render.
app.config.globalProperties.$print = printElement
app.mount('#app')

// Weeks begin on Monday in every calendar. None is on the first screen.
void router.isReady().then(() => requestIdleCallback(() => void import('dayjs/locale/zh-cn')))
