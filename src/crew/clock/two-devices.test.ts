import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dice, firm, idOf } from '../../../backend/seed/world'
import { type Client, startBackend, type TestBackend } from '../../../tests/backend'
import { netHoursOf } from '../../business/hours'
import { crew } from '../context'
import { type Shift, withPunches } from '../shift'
import { openShiftOf } from './open-shift'
import { _fullRow, breakEnded } from './row'

// Days of somebody with a phone and a tablet, of which either may lose its signal and the phone's clock may be wrong. Whatever is pressed
// where, the hours that the office gets are those that were worked, or are flagged. Other days than these, as many as you like:
//
//     TEST_SEED=500 TEST_DAYS=1000 npx vitest run src/crew/clock/two-devices.test.ts
const SEED = Number(process.env.TEST_SEED ?? 1)
const DAYS = Number(process.env.TEST_DAYS ?? 20)
const [MINUTE, HOUR] = [60_000, 3_600_000]
const sam = idOf('crew')

let backend: TestBackend
let client: Client
beforeAll(async () => {
  backend = await startBackend()
  client = backend.client('crew')
  Object.assign(crew, { user: { id: sam }, profile: { employer: firm }, _breaksCol: true })
})
afterAll(() => backend?.close())

type Press = 'clock in' | 'begin break' | 'end break' | 'clock out'

/** What the clock does on one device, without its page. */
class Device {
  hasSignal = true
  open: Shift | null = null
  private kept: Shift | null = null
  private known: Shift[] = []
  private waiting: Shift[] = []

  constructor(
    readonly name: string,
    private readonly ahead = 0,
  ) {}

  async look(now: number): Promise<void> {
    const earlier = this.known
    if (this.hasSignal) {
      for (const row of this.waiting.splice(0)) {
        await client.from('time_entries').upsert(row, { onConflict: 'id' }).throwOnError()
      }
      this.known = (await client.rpc('my_time_entries').throwOnError()).data as unknown as Shift[]
    }
    const punches = this.waiting.map((payload) => ({ payload }))
    const shifts = withPunches(this.known, punches)
    const asked = { kept: this.kept, shifts, fresh: this.hasSignal, earlier, punches, online: this.hasSignal, now }
    const { open, drop, unsent } = openShiftOf(asked)
    if (drop) this.kept = null
    this.open = open && { ...open }
    if (unsent) await this.write(open!, now)
  }

  /** Answers whether this device offers that. */
  async press(what: Press, now: number): Promise<boolean> {
    await this.look(now)
    const shift = this.open
    const isResting = Boolean(shift?.active_break_start)
    const offers = {
      'clock in': !shift,
      'begin break': shift && !isResting,
      'end break': isResting,
      'clock out': shift,
    }
    if (!offers[what]) return false
    const time = new Date(now + this.ahead).toISOString()
    const ended = shift ? breakEnded(shift, time) : {}
    const next = {
      'clock in': { id: randomUUID(), clock_in: time },
      'begin break': { active_break_start: time },
      'end break': ended,
      'clock out': { ...ended, clock_out: time },
    }[what]
    const after = { ...shift, ...next } as Shift
    this.kept = after.clock_out ? null : after
    const { clock_out = null } = after
    await this.write(
      _fullRow(after, { ...(clock_out && { clock_out }), ...(this.ahead && { flagged_review: true }) }),
      now,
    )
    return true
  }

  private async write(row: Shift, now: number): Promise<void> {
    this.waiting.push(row)
    await this.look(now)
  }
}

/** Plays a day. Answers what was wrong with its hours, and what had happened. */
async function faultOf(seed: number): Promise<string | undefined> {
  const roll = dice(seed * 7919)
  roll()
  const some = (most: number) => Math.floor(roll() * most)
  const devices = [new Device('phone', roll() < 0.2 ? 3 * HOUR : 0), new Device('tablet')] as const
  const morning = Math.floor(Date.now() / (24 * HOUR)) * 24 * HOUR - 16 * HOUR
  const [breakfast, lunch] = [120 + some(60), 300 + some(60)] as const
  const steps: [minute: number, what: Press | Device][] = [
    [0, 'clock in'],
    [breakfast, 'begin break'],
    [breakfast + 30, 'end break'],
    [lunch, 'begin break'],
    [lunch + 30, 'end break'],
    [540, 'clock out'],
  ]
  // Signals come and go.
  for (let change = 0; change < 7; change++) steps.push([some(530) + 0.5, devices[some(2)]!])
  const told: string[] = []
  let worked = 9 * 60
  let restsSince: number | null = null
  await backend.sql('delete from time_entries where worker = $1', [sam])
  for (const [minute, what] of steps.sort(([one], [other]) => one - other)) {
    const now = morning + minute * MINUTE
    if (what instanceof Device) {
      what.hasSignal = !what.hasSignal
      told.push(`${minute} ${what.name} ${what.hasSignal ? 'finds' : 'loses'} its signal`)
      await what.look(now)
      continue
    }
    // What the device at hand doesn't offer is done on the other one, if that does.
    const [one, other] = roll() < 0.6 ? devices : [devices[1], devices[0]]
    const used = (await one.press(what, now)) ? one : (await other.press(what, now)) ? other : null
    told.push(`${minute} ${used?.name ?? 'nothing'}: ${what}`)
    if (used && what === 'begin break') restsSince = minute
    else if (restsSince !== null && (what === 'clock out' || (used && what === 'end break'))) {
      worked -= minute - restsSince
      restsSince = null
    }
  }
  for (const device of [...devices, ...devices]) {
    device.hasSignal = true
    await device.look(morning + 10 * HOUR)
  }
  const [shift, ...more] = (await client.rpc('my_time_entries').throwOnError()).data as unknown as Shift[]
  const stored = Math.round(netHoursOf(shift as object) * 60)
  if (shift!.clock_out && (stored === worked || shift!.flagged_review) && !more.length) return
  return [`day ${seed}: ${stored} minutes for ${worked}`, ...told].join('\n')
}

test('no work is lost or paid twice unseen, whichever device knows of it', async () => {
  for (let day = SEED; day < SEED + DAYS; day++) expect(await faultOf(day)).toBeUndefined()
})
