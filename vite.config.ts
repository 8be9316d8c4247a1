import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { includes } from './build/includes.ts'
import { serviceWorker } from './build/service-worker.ts'

const root = resolve(import.meta.dirname, 'public')
const pages = readdirSync(root).filter((name) => name.endsWith('.html'))

const website = resolve(import.meta.dirname, 'src/pages/website.ts')

// The pages: every .html in public/ becomes one, served under /app/. What lies in public/static/ is served as it is.
export default defineConfig({
  logLevel: 'warn',
  root,
  base: '/app/',
  publicDir: resolve(root, 'static'),
  plugins: [includes(), serviceWorker()],
  build: {
    outDir: resolve(import.meta.dirname, 'dist/app'),
    emptyOutDir: true,
    target: ['chrome125', 'safari18', 'firefox132'],
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    rolldownOptions: {
      input: [...pages.map((name) => resolve(root, name)), website],
      output: {
        entryFileNames: ({ facadeModuleId }) => (facadeModuleId === website ? '[name].js' : 'assets/[name]-[hash].js'),
      },
    },
  },
})
