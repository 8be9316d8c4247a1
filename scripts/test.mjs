// Everything that has to hold before a change lands: types, lint, build and every test.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { startPostgres } from './postgres.mjs'
import { build, install, run } from './ready.mjs'
import { installTools } from './tools.mjs'

install()
installTools()
run('npm', ['run', '--silent', 'check'])
run('npm', ['run', '--silent', 'types', '--', '--check'])
await build()

const results = [test('embedded', [])]
const postgres = startPostgres()
try {
  // The backend once more on a server, where callers really come at once.
  results.push(test('server', ['backend'], { TEST_DATABASE_URL: postgres.url }))
} finally {
  postgres.stop()
}
// Last, so that it's still there when only the end of a long log was kept.
for (const fault of results.flatMap((result) => result.faults)) console.log(`\n${fault}`)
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
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
  return {
    passed: numPassedTests,
    failed: numFailedTests,
    faults: testResults.flatMap(faultsOf),
    ok: status === 0,
  }
}

function faultsOf(file) {
  const failed = file.assertionResults.filter((result) => result.status === 'failed')
  const faults = failed.map((result) => `${result.fullName}\n${result.failureMessages.join('\n')}`)
  if (file.message) faults.push(file.message)
  // The steps inside the libraries say nothing of the fault.
  const lines = faults.map((fault) => fault.replace(/\n +at .*node_modules.*/g, ''))
  return lines.map((fault) => `FAILED ${relative('.', file.name)}: ${fault}`)
}
