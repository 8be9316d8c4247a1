import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

const SOURCES = ['src', 'public', 'backend', 'build', 'vite.config.ts', 'vite.server.config.ts', 'package-lock.json']

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  if (error) throw error
  if (status !== 0) process.exit(status ?? 1)
}

function* filesOf(path) {
  if (!statSync(path).isDirectory()) yield path
  else for (const entry of readdirSync(path).sort()) yield* filesOf(join(path, entry))
}

function versionOf(paths) {
  const hash = createHash('sha256')
  for (const path of paths)
    for (const file of filesOf(path)) if (!file.endsWith('.test.ts')) hash.update(file).update(readFileSync(file))
  return hash.digest('hex')
}

/** Does the work only when what it depends on has changed since the last time. */
function once(stamp, paths, work) {
  const version = versionOf(paths)
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === version) return
  // Work that fails halfway leaves neither the old state nor the new one.
  rmSync(stamp, { force: true })
  work()
  mkdirSync(dirname(stamp), { recursive: true })
  writeFileSync(stamp, version)
}

export function install() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Wrenfold needs Node.js 20.19 or newer; this is ${process.version}.`)
    process.exit(1)
  }
  // The build takes the tools of development, which NODE_ENV=production would leave out.
  once('node_modules/.wrenfold', ['package-lock.json', 'scripts/ready.mjs'], () =>
    run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']),
  )
}

/** Builds pages and server when anything in them has changed. Test runs that start together wait for one build. */
export function build() {
  alone('node_modules/.wrenfold-build', () =>
    once('dist/version', SOURCES, () => {
      run('npx', ['vite', 'build'])
      run('npx', ['vite', 'build', '--config', 'vite.server.config.ts'])
    }),
  )
}

/** Lets one process at a time do the work. The lock names its process: one that has ended holds nobody up. */
function alone(lock, work) {
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      break
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
      if (isHeld(lock)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
      else rmSync(lock, { force: true })
    }
  }
  try {
    work()
  } finally {
    rmSync(lock, { force: true })
  }
}

function isHeld(lock) {
  try {
    process.kill(Number(readFileSync(lock, 'utf8')), 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}
