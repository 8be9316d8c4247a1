import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, extname, join, resolve } from 'node:path'
import { build, type Plugin } from 'vite'
import { linkedFrom } from '../src/core/service-worker/requests.ts'

/** Pages that people open where there is no signal. */
const FIELD_PAGES = [
  'worker',
  'worker-login',
  'deliveries-app',
  'deliveries-office',
  'warehouse-app',
  'trade-app',
  'books-app',
]
const PICTURES = ['icon-512-maskable.svg', 'icon-1024.svg', 'logo.svg', 'favicon.svg']
/** The texts of a language are a file of their own: a device fetches those that it uses. */
const LANGUAGES = 'assets/languages/'
const SOURCE = resolve(import.meta.dirname, '../src/core/service-worker/worker.ts')

/**
 * Writes the service worker beside the pages, with the list of what it fetches in advance. One address that
 * doesn't answer would leave the whole list out, so it is read from the finished build and never written by hand.
 */
export function serviceWorker(): Plugin {
  let base = '/'
  return {
    name: 'service-worker',
    apply: 'build',
    configResolved(config) {
      base = config.base
    },
    async writeBundle({ dir }) {
      const files = readFiles(dir!)
      const define = {
        SHELL: JSON.stringify(shellOf(files, base)),
        LANGUAGES: JSON.stringify([...files.keys()].filter((file) => file.startsWith(LANGUAGES))),
        RELEASE: JSON.stringify(releaseOf(files)),
      }
      writeFileSync(join(dir!, 'sw.js'), await compile(define))
    },
  }
}

/** Everything the field pages need to start, as addresses relative to the worker. */
function shellOf(files: Map<string, string>, base: string): string[] {
  const byName = new Map([...files.keys()].map((file) => [basename(file), file]))
  const shell = new Set<string>()
  const add = (file: string) => {
    if (shell.has(file) || file.startsWith(LANGUAGES)) return
    shell.add(file)
    const text = files.get(file) ?? ''
    if (extname(file) === '.html') linkedFrom(text, base).forEach(add)
    if (/\.(js|css)$/.test(file)) mentionedIn(text, byName).forEach(add)
  }
  for (const page of FIELD_PAGES) if (files.has(`${page}.html`)) add(`${page}.html`)
  for (const picture of PICTURES) if (files.has(picture)) add(picture)
  return [...shell]
}

/** The same files give the same number, so a build that changes nothing reloads nobody's page. */
function releaseOf(files: Map<string, string>): string {
  const hash = createHash('sha256')
  for (const [file, text] of [...files].sort(([one], [other]) => (one < other ? -1 : 1)))
    hash.update(`${file}\0${text}\0`)
  return String(Number.parseInt(hash.digest('hex').slice(0, 12), 16))
}

/** Scripts and styles name the files they load by names that are unique in the build. */
function mentionedIn(text: string, byName: Map<string, string>): string[] {
  const names = new Set(text.match(/[\w.-]+\.(?:js|css|svg|png|webp|woff2)\b/g))
  return [...names].flatMap((name) => byName.get(name) ?? [])
}

function readFiles(folder: string): Map<string, string> {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true })
  const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
  const own = paths.map((path) => [path.slice(folder.length + 1).replaceAll('\\', '/'), path] as const)
  return new Map(own.filter(([file]) => file !== 'sw.js').map(([file, path]) => [file, readFileSync(path, 'latin1')]))
}

async function compile(define: Record<string, string>): Promise<string> {
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    define,
    build: { write: false, rolldownOptions: { input: SOURCE, output: { format: 'iife' } } },
  })
  const [{ output }] = [result].flat() as { output: { code: string }[] }[]
  return output[0]!.code
}
