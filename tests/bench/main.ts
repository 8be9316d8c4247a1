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
type Work = () => unknown

const ROUNDS = 5

const compare: Compare = async (name, aim, { floor, measured, once = false }) => {
  const times = { floor: [] as number[], measured: [] as number[] }
  // The first round warms up, unless it is all about that.
  for (let round = once ? 1 : 0; round <= (once ? 1 : ROUNDS); round++) {
    const pair = { floor: await timed(floor), measured: await timed(measured) }
    if (round > 0) for (const key of ['floor', 'measured'] as const) times[key].push(pair[key])
  }
  const ratio = median(times.measured) / median(times.floor)
  const verdict = ratio > aim ? `slower than its aim of ${aim}` : `aim ${aim}`
  console.log(`${ratio.toPrecision(2).padStart(7)} ×  ${name} (${verdict}; ${median(times.measured).toFixed(1)} ms)`)
  if (ratio > aim) process.exitCode = 1
}

async function timed(work: Work): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

function median(times: number[]): number {
  return times.toSorted((one, other) => one - other)[times.length >> 1]!
}

installTools()
build()
const areas = import.meta.glob<{ default: (compare: Compare) => Promise<void> }>('./*.bench.ts')
const wanted = process.argv[2]
for (const [file, load] of Object.entries(areas)) {
  if (wanted && file !== `./${wanted}.bench.ts`) continue
  console.log(`\n${file.slice(2, -9)}`)
  await (await load()).default(compare)
}
