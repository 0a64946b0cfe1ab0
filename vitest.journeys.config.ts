import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Journeys through the running client. Files share a company at work where they can, and else have their own. */
export default defineConfig({
  resolve: { alias: { '@bridge': here('./bridge/index.ts'), '@': here('./pages') } },
  test: {
    include: ['tests/**/*.journey.ts'],
    globalSetup: 'tests/build.ts',
    setupFiles: 'tests/journey.ts',
    environment: 'node',
    // What journeys share outlives their file.
    isolate: false,
    // What a person would wait for may take long where much else runs; only faults use these times up.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    // A busy machine can upset a journey through several browsers; `npm test` names those that needed a second try.
    retry: 1,
    expect: { poll: { timeout: 60_000 } },
    // A client is a browser of several processes; more of them at once only slow each other down.
    maxWorkers: Math.max(1, Math.min(4, availableParallelism() >> 1)),
  },
})
