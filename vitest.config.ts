import { mergeConfig, type Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import pages from './vite.config.ts'

/** Unit tests run without the styles of components, which Node.js can't load. */
const noStyles: Plugin = {
  name: 'no-styles',
  enforce: 'pre',
  resolveId: (id) => (/^element-plus\/.*css$/.test(id) ? '\0no-styles' : undefined),
  load: (id) => (id === '\0no-styles' ? '' : undefined),
}

/** Unit tests stand beside the code they test, or in tests/ where it is about two programs; journeys through the running client have their own set-up. */
export default mergeConfig(
  pages,
  defineConfig({
    root: '.',
    plugins: [noStyles],
    test: {
      include: ['{bridge,desktop,host,pages,service,assets,scripts,tests}/**/*.test.ts'],
      environment: 'node',
      setupFiles: ['scripts/unit-tests.setup.ts'],
      restoreMocks: true,
      // Where many things run at once, even quick tests may have to wait for their turn.
      testTimeout: 60_000,
      hookTimeout: 60_000,
    },
  }),
)
