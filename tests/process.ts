import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'

/** Only a fault takes this long; a busy machine may need a good part of it. */
export const PATIENCE_MS = 60_000

const running = new Set<ChildProcess>()
process.on('exit', () => running.forEach((child) => child.kill('SIGKILL')))
// This is how a worker ends.
process.once('SIGTERM', () => process.exit())

/** A program under test: what it says is kept, and it never outlives the test. */
export class Program {
  output = ''
  readonly ended: Promise<number | null>
  #child: ChildProcess

  constructor(args: string[], env: NodeJS.ProcessEnv = {}) {
    this.#child = spawn(process.execPath, args, {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    for (const stream of [this.#child.stdout!, this.#child.stderr!])
      stream.setEncoding('utf8').on('data', (text: string) => (this.output += text))
    running.add(this.#child)
    this.ended = once(this.#child, 'exit').then(([code]) => {
      running.delete(this.#child)
      return code as number | null
    })
  }

  get running() {
    return this.#child.exitCode === null && this.#child.signalCode === null
  }

  /** The first match in what the program says. */
  async says(pattern: RegExp, patience?: number): Promise<RegExpExecArray> {
    const look = () => {
      const match = pattern.exec(this.output)
      if (!match && !this.running) throw new Error(`The program has ended:\n${this.output}`)
      return match
    }
    return until(`the program to say ${pattern}`, look, patience)
  }

  /** As Ctrl+C does, or without any warning. */
  async end(signal: 'SIGINT' | 'SIGTERM' | 'SIGKILL' = 'SIGTERM') {
    if (this.running) this.#child.kill(signal)
    const late = setTimeout(() => this.#child.kill('SIGKILL'), PATIENCE_MS)
    await this.ended
    clearTimeout(late)
  }
}

/** The first answer that is neither false nor missing. */
export async function until<T>(
  what: string,
  look: () => T | Promise<T>,
  patience = PATIENCE_MS,
): Promise<NonNullable<T>> {
  const end = Date.now() + patience
  for (;;) {
    const found = await look()
    if (found) return found
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}`)
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
}
