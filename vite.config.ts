import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { ElementPlusResolver } from 'unplugin-vue-components/resolvers'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { images } from './assets/plugin.ts'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  root: here('./pages'),
  base: './',
  envDir: here('./'),
  resolve: { alias: { '@bridge': here('./bridge/index.ts'), '@': here('./pages') } },
  plugins: [
    vue(),
    images(),
    // Kit components of the pages are imported by hand, so that a view says what it stands on.
    components({
      dirs: [],
      dts: false,
      // Unit tests run without styles, which Node.js can't load.
      resolvers: [ElementPlusResolver({ importStyle: process.env.VITEST ? false : 'css' })],
    }),
  ],
  build: {
    outDir: here(`./${process.env.VELQA_DIST ?? 'dist'}`),
    emptyOutDir: false,
    target: 'chrome120',
    modulePreload: false,
    chunkSizeWarningLimit: 1500,
  },
})
