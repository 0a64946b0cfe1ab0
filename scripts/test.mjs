import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { findFiles } from './find.mjs'
import { prepare, root } from './setup.mjs'

/**
 * Every check in one go, or the tests of what the arguments name: `npm test chat`. What passes is one line, what
 * fails is shown in full.
 */
prepare()
const names = process.argv.slice(2)

const reports = join(root, '.velqa/reports')
mkdirSync(reports, { recursive: true })

const totals = { passed: 0, failed: 0 }

function run(command, args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(root, 'node_modules', command), ...args], {
      cwd: root,
      env: { ...process.env, ...(process.stdout.isTTY ? { FORCE_COLOR: '1' } : {}) },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', (text) => (output += text))
    child.on('close', (code) => resolve({ ok: code === 0, output }))
  })
}

/** `count` finds out how many tests there were; without it, the step is one of its own. */
async function step(name, command, args, count = () => undefined) {
  const start = Date.now()
  const { ok, output } = await run(command, args)
  const { passed, failed } = count() ?? { passed: Number(ok), failed: 0 }
  totals.passed += passed
  // A step may also fail without a test of its own to blame, and one that ran nothing has not passed.
  const sound = ok && passed > 0
  totals.failed += sound ? failed : Math.max(failed, 1)
  if (!sound) console.log(`\n${output.trim()}\n`)
  const seconds = Math.round((Date.now() - start) / 1000)
  console.log(`${sound ? '✓' : '✗'} ${name} (${seconds} s)`)
}

function tests(name, ...args) {
  const report = join(reports, `${name.replaceAll(' ', '-')}.json`)
  rmSync(report, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  return step(name, 'vitest/vitest.mjs', ['run', ...args, ...reporters], () => {
    try {
      const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
      const results = testResults.flatMap((file) => file.assertionResults)
      for (const { status, fullName, failureMessages } of results)
        if (status === 'passed' && failureMessages.length > 0)
          console.log(`Only at the second try: ${fullName}\n${failureMessages.join('\n')}`)
      return { passed: numPassedTests, failed: numFailedTests }
    } catch {
      return { passed: 0, failed: 0 }
    }
  })
}

const journeys = (...files) => tests('journeys', '--config', 'vitest.journeys.config.ts', ...files)

if (names.length === 0) {
  await Promise.all([
    step('types', 'vue-tsc/bin/vue-tsc.js', ['--noEmit']),
    step('lint', 'eslint/bin/eslint.js', ['.', '--max-warnings', '0']),
    tests('unit tests'),
  ])
  // A client is a browser of several processes, so the journeys have the machine to themselves.
  await journeys()
} else {
  const units = findFiles('.test.ts', names)
  const travelled = findFiles('.journey.ts', names)
  if (units.length > 0) await tests('unit tests', ...units)
  if (travelled.length > 0) await journeys(...travelled)
  if (units.length + travelled.length === 0) {
    console.log(`No folder or file with tests begins with ${names.join(' or ')}.`)
    totals.failed++
  }
}

console.log(`\n${totals.passed} passed, ${totals.failed} failed`)
process.exitCode = totals.failed > 0 ? 1 : 0
