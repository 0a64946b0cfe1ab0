import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { ElementPlusResolver } from 'unplugin-vue-components/resolvers'
import components from 'unplugin-vue-components/vite'
import { defineConfig, type Plugin } from 'vite'
import { images } from './assets/plugin.ts'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What the first view needs is fetched together with the application, not after it. */
const firstView = (name: string): Plugin => ({
  name: 'first-view',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const files = new Set<string>()
      const visit = (file: string) => {
        const chunk = bundle[file]
        if (chunk?.type !== 'chunk' || chunk.isEntry || files.has(file)) return
        files.add(file)
        for (const style of chunk.viteMetadata?.importedCss ?? []) files.add(style)
        chunk.imports.forEach(visit)
      }
      Object.keys(bundle)
        .filter((file) => bundle[file]?.name === name)
        .forEach(visit)
      return [...files].map((file) => ({
        tag: 'link',
        attrs: {
          rel: file.endsWith('.css') ? 'stylesheet' : 'modulepreload',
          crossorigin: true,
          href: `./${file}`,
        },
        injectTo: 'head',
      }))
    },
  },
})

export default defineConfig({
  root: here('./pages'),
  base: './',
  envDir: here('./'),
  resolve: { alias: { '@bridge': here('./bridge/index.ts'), '@': here('./pages') } },
  plugins: [
    vue(),
    images(),
    firstView('Login'),
    // Kit components of the pages are imported by hand, so that a view says what it stands on.
    components({
      dirs: [],
      dts: false,
      resolvers: [ElementPlusResolver({ importStyle: 'css' })],
    }),
  ],
  build: {
    outDir: here(`./${process.env.VELQA_DIST ?? 'dist'}`),
    emptyOutDir: false,
    target: 'chrome120',
    modulePreload: false,
    chunkSizeWarningLimit: 1500,
    // An `open.ts` only passes on what its module offers: whoever takes one thing loads no other.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /\/open\.ts$/, sideEffects: false }] } },
  },
})
