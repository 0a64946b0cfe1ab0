import { mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import pages from './vite.config.ts'

/** Unit tests stand beside the code they test; journeys through the running client have their own set-up. */
export default mergeConfig(
  pages,
  defineConfig({
    root: '.',
    test: {
      include: ['{bridge,desktop,host,pages,service,assets,scripts}/**/*.test.ts'],
      environment: 'node',
      restoreMocks: true,
      // Where many things run at once, even quick tests may have to wait for their turn.
      testTimeout: 60_000,
      hookTimeout: 60_000,
    },
  }),
)
