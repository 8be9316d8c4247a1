/*
 * Runs builds as separate Node processes that share a mark file and write to one log, whose order
 * shows who waited for whom. The first is killed midway, the second must start regardless, and the
 * third must wait for the second.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

test('a build waits for another one while that goes on, and not for one that was killed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'wrenfold-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  const [log, mark] = [join(folder, 'log'), join(folder, 'mark')]
  const build = (name: string) => {
    const work = `import { appendFileSync as say } from 'node:fs'; import { spawnSync } from 'node:child_process'
      import { alone } from '${resolve('scripts/ready.mjs')}'
      await alone('${mark}', () => { say('${log}', '${name} begins. '); spawnSync('sleep', ['1']); say('${log}', '${name} ends. ') })`
    const child = spawn(process.execPath, ['--input-type=module', '-e', work])
    return { child, over: new Promise((done) => child.on('exit', done)) }
  }
  const said = async () => (existsSync(log) ? readFile(log, 'utf8') : '')

  const killed = build('one')
  await expect.poll(said).toBe('one begins. ')
  // SIGKILL can't be caught, so the process has no chance to remove its mark.
  killed.child.kill('SIGKILL')
  await killed.over
  expect(existsSync(mark), 'what it leaves behind').toBe(true)
  const next = build('two')
  await expect.poll(said).toBe('one begins. two begins. ')
  await Promise.all([next.over, build('three').over])
  // "one ends" is missing because of the kill. Had the third not waited, "three begins" would
  // stand before "two ends".
  expect(await said()).toBe('one begins. two begins. two ends. three begins. three ends. ')
})
