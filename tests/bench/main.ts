// npm run bench [area]: how long what matters takes, as a multiple of a floor measured in the same run,
// so that a slower machine does not change the answer. Each area adds a file `<area>.bench.ts`.

import { build } from '../../scripts/ready.mjs'
import { installTools } from '../../scripts/tools.mjs'

/** Measures both by turns and prints the ratio of their medians; more than `aim` fails the run. */
export type Compare = (
  name: string,
  aim: number,
  work: { floor: Work; measured: Work; once?: boolean },
) => Promise<void>
/** One that answers `{ took }` has measured itself. */
type Work = () => unknown

/** What takes milliseconds is measured more often: single ones say little on a busy machine. */
const ROUNDS = 5
const SECONDS = 2

const compare: Compare = async (name, aim, { floor, measured, once = false }) => {
  const times = { floor: [] as number[], measured: [] as number[] }
  const round = async () => {
    times.floor.push(await timed(floor))
    times.measured.push(await timed(measured))
  }
  if (!once) {
    await floor()
    await measured()
  }
  const end = performance.now() + SECONDS * 1000
  do await round()
  while (!once && (times.floor.length < ROUNDS || performance.now() < end))
  const ratio = median(times.measured) / median(times.floor)
  const verdict = ratio > aim ? `slower than its aim of ${aim}` : `aim ${aim}`
  console.log(`${ratio.toPrecision(2).padStart(7)} ×  ${name} (${verdict}; ${median(times.measured).toFixed(1)} ms)`)
  if (ratio > aim) process.exitCode = 1
}

async function timed(work: Work): Promise<number> {
  const start = performance.now()
  const answer = await work()
  return (answer as { took?: number } | undefined)?.took ?? performance.now() - start
}

function median(times: number[]): number {
  return times.toSorted((one, other) => one - other)[times.length >> 1]!
}

installTools()
await build()
const areas = import.meta.glob<{ default: (compare: Compare) => Promise<void> }>('./*.bench.ts')
const wanted = process.argv[2]
for (const [file, load] of Object.entries(areas)) {
  if (wanted && file !== `./${wanted}.bench.ts`) continue
  console.log(`\n${file.slice(2, -9)}`)
  await (await load()).default(compare)
}
