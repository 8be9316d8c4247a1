import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { dirname, join, resolve } from 'node:path'

const SOURCES = ['src', 'public', 'backend', 'build', 'vite.config.ts', 'vite.server.config.ts', 'package-lock.json']

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  if (error?.code === 'ENOENT') {
    console.error(
      `Wrenfold needs ${command}, which comes with Node.js from nodejs.org. On Debian it is a package of its own: apt-get install npm`,
    )
    process.exit(1)
  }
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

/** Builds pages and server when anything in them has changed. Starts and test runs that come together wait for one build. */
export async function build() {
  await alone('node_modules/.wrenfold-building', () =>
    once('dist/version', SOURCES, () => {
      run('npx', ['vite', 'build'])
      run('npx', ['vite', 'build', '--config', 'vite.server.config.ts'])
    }),
  )
}

/** Lets one process at a time do the work. Its mark is a socket, which the system closes with the process, however that ends. */
export async function alone(mark, work) {
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${resolve(mark).replace(/\W/g, '-')}` : mark
  const holder = createServer((socket) => socket.destroy())
  let fault
  while ((fault = await listen(holder, address)) === 'EADDRINUSE') {
    // Left behind by a process that was killed.
    if (!(await othersEnd(address))) rmSync(address, { force: true })
  }
  try {
    work()
  } finally {
    // Some disks know no sockets: there it goes without.
    if (!fault) await new Promise((done) => holder.close(done))
  }
}

function listen(holder, address) {
  return new Promise((done) => {
    holder.once('error', ({ code }) => done(code))
    holder.listen(address, () => done(undefined))
  })
}

/** Waits for whoever holds the mark. Answers whether there was anybody. */
function othersEnd(address) {
  return new Promise((done) => {
    let held = false
    const socket = connect(address, () => {
      held = true
      console.log('Another start is building Wrenfold. This one waits for it.')
    })
    socket.on('error', () => {}).on('close', () => done(held))
    // Nothing is said on it: it ends with the other side.
    socket.resume()
  })
}
