// Everything that has to hold before a change lands: types, lint, build and every test.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { startPostgres } from './postgres.mjs'
import { build, install, run } from './ready.mjs'
import { installTools } from './tools.mjs'

install()
installTools()
run('npm', ['run', '--silent', 'check'])
run('npm', ['run', '--silent', 'types', '--', '--check'])
build()

const results = [test('embedded', [])]
const postgres = startPostgres()
try {
  // The backend once more on a server, where callers really come at once.
  results.push(test('server', ['backend'], { TEST_DATABASE_URL: postgres.url }))
} finally {
  postgres.stop()
}
const sum = (key) => results.reduce((total, result) => total + result[key], 0)
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
process.exit(results.every((result) => result.ok) ? 0 : 1)

function test(name, filters, environment = {}) {
  const report = `dist/tests-${name}.json`
  const options = ['--reporter=default', '--reporter=json', `--outputFile=${report}`]
  const { status } = spawnSync('npx', ['vitest', 'run', ...filters, ...options], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, ...environment },
  })
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  return { passed: numPassedTests, failed: numFailedTests, ok: status === 0 }
}
