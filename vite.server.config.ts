import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { releasedAt } from './build/release.ts'

// The local backend, as one file that Node.js runs without a compiler.
export default defineConfig({
  logLevel: 'warn',
  publicDir: false,
  define: { 'import.meta.env.RELEASE': String(releasedAt()) },
  build: {
    ssr: resolve(import.meta.dirname, 'backend/main.ts'),
    outDir: resolve(import.meta.dirname, 'dist/server'),
    emptyOutDir: true,
    target: 'node20',
  },
})
