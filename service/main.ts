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
  },
})

try {
  const { origin, stop } = await startService({
    port: Number(values.port),
    data: values.data,
    people: values.people === undefined ? undefined : Number(values.people),
    messages: Number(values.messages ?? 0),
    approvals: Number(values.approvals ?? 0),
    smsCode: process.env.VELQA_SERVICE_SMS_CODE,
    pages: join(import.meta.dirname, 'public'),
  })
  console.log(`velqa-service ${origin}`)
  for (const signal of ['SIGTERM', 'SIGINT'] as const)
    process.once(signal, () => void stop().then(() => process.exit(0)))
} catch (error) {
  const busy = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(busy ? `Port ${values.port} is taken; choose another with --port.` : error)
  process.exitCode = 1
}
