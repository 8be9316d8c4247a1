import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { breakpoints } from './build/breakpoints.ts'
import { includes } from './build/includes.ts'
import { ownTexts } from './build/own-texts.ts'
import { serviceWorker } from './build/service-worker.ts'
import { sharedFiles } from './build/shared-files.ts'

const root = resolve(import.meta.dirname, 'public')
const pages = readdirSync(root).filter((name) => name.endsWith('.html'))

const entries = resolve(import.meta.dirname, 'src/pages')
const website = resolve(entries, 'website.ts')
const look = resolve(import.meta.dirname, 'src/styles/index.css')

// The pages: every .html in public/ becomes one, served under /app/. What lies in public/static/ is served as it is.
export default defineConfig({
  logLevel: 'warn',
  root,
  base: '/app/',
  publicDir: resolve(root, 'static'),
  plugins: [includes(), ownTexts(), serviceWorker()],
  css: { postcss: { plugins: [breakpoints] } },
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
        chunkFileNames: ({ facadeModuleId }) => {
          const language = /\/i18n\/phrases(.*)\/\w+\.ts$/.exec(facadeModuleId ?? '')
          return `assets/${language ? `languages${language[1]}/` : ''}[name]-[hash].js`
        },
        codeSplitting: {
          // From the smallest pages to the largest, so that none loads what only larger ones need. Browsers fetch six at once.
          groups: sharedFiles(entries, {
            // By itself, or pages with a look of their own would load it along with code that they share.
            look: (_needs, module) => module === look,
            customers: (needs, module) => module.endsWith('.css') && needs('share'),
            pages: (needs) => needs('share'),
            guests: (needs) => ['quote', 'request', 'estimate', 'co'].some(needs),
            door: (needs) => needs('index') || (needs('dashboard') && (needs('website') || needs('affiliate-kyc'))),
            partners: (needs) => needs('affiliate'),
            staff: (needs) =>
              needs('worker-login') ||
              needs('reset') ||
              needs('missing') ||
              (needs('../partners/panels') && needs('dashboard')),
            consoles: (needs) => needs('worker') && needs('dashboard'),
            field: (needs) => needs('worker'),
            office: (needs) => needs('dashboard'),
          }),
        },
      },
    },
  },
})
