import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { startService } from './server.ts'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: process.env.VELQA_SERVICE_PORT || '7300' },
    data: { type: 'string', default: process.env.VELQA_SERVICE_DATA || '.velqa/service' },
    people: { type: 'string' },
    messages: { type: 'string' },
    approvals: { type: 'string' },
    control: { type: 'boolean' },
    // Clients start it this way: it ends when none of them is left.
    'while-held': { type: 'boolean' },
  },
})

const end = () => process.kill(process.pid, 'SIGTERM')

try {
  const { origin, stop } = await startService({
    port: Number(values.port),
    data: values.data,
    people: values.people === undefined ? undefined : Number(values.people),
    messages: Number(values.messages ?? 0),
    approvals: Number(values.approvals ?? 0),
    control: values.control,
    smsCode: process.env.VELQA_SERVICE_SMS_CODE,
    pages: join(import.meta.dirname, 'public'),
    onUnheld: () => values['while-held'] && end(),
    onDamage: end,
  })
  console.log(`velqa-service ${origin}`)
  let ending: Promise<void> | undefined
  // Several may come at once: from whoever ends it, and because no client is left then.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const)
    process.on(signal, () => (ending ??= stop().then(() => process.exit(0))))
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException
  const busy = code === 'EADDRINUSE'
  // What the system or the database refuses, such as a full disk, is said in a sentence.
  const reason = code ? `The service can't start with ${values.data}: ${message}` : error
  console.error(busy ? `Port ${values.port} is taken; choose another with --port.` : reason)
  process.exitCode = 1
}
