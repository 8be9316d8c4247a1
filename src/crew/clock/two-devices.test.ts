import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dice, firm, idOf } from '../../../backend/seed/world'
import { type Client, startBackend, type TestBackend } from '../../../tests/backend'
import { netHoursOf } from '../../business/hours'
import { crew } from '../context'
import { type Shift, withPunches } from '../shift'
import { LONGEST_SHIFT, openShiftOf } from './open-shift'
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

type Press = 'clock in' | 'begin break' | 'end break' | 'switch job' | 'clock out'

/** What the clock does on one device, without its page. */
class Device {
  hasSignal = true
  lost = false
  open: Shift | null = null
  private kept: Shift | null = null
  private known: Shift[] = []
  private waiting: Shift[] = []

  constructor(
    readonly name: string,
    readonly ahead = 0,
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
    const { open, drop, unsent, overdue } = openShiftOf(asked)
    for (const { id, clock_in } of overdue) {
      const clock_out = new Date(Date.parse(clock_in) + LONGEST_SHIFT).toISOString()
      await client.from('time_entries').update({ clock_out, flagged_review: true }).eq('id', id).throwOnError()
    }
    if (drop) this.kept = null
    this.open = open && { ...open }
    if (unsent) await this.write(open!, now)
  }

  /** Answers the shift that it is about; nothing where this device doesn't offer that. */
  async press(what: Press, now: number): Promise<Shift | undefined> {
    await this.look(now)
    const shift = this.open
    const isResting = Boolean(shift?.active_break_start)
    const offers = {
      'clock in': !shift,
      'begin break': shift && !isResting,
      'end break': isResting,
      'switch job': shift,
      'clock out': shift,
    }
    if (!offers[what]) return
    const time = new Date(now + this.ahead).toISOString()
    const ended = { ...shift, ...(shift && breakEnded(shift, time)), clock_out: time } as Shift
    const begun: Shift = { id: randomUUID(), clock_in: time }
    const written = {
      'clock in': [begun],
      'begin break': [{ ...shift, active_break_start: time } as Shift],
      'end break': [{ ...shift, ...(shift && breakEnded(shift, time)) } as Shift],
      'switch job': [ended, begun],
      'clock out': [ended],
    }[what]
    const last = written.at(-1)!
    this.kept = last.clock_out ? null : last
    for (const row of written) {
      const { clock_out } = row
      this.waiting.push(_fullRow(row, { ...(clock_out && { clock_out }), flagged_review: this.ahead !== 0 }))
    }
    await this.look(now)
    return last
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
  const devices = [new Device('phone', roll() < 0.2 ? (some(2) ? 3 : -3) * HOUR : 0), new Device('tablet')] as const
  const morning = Math.floor(Date.now() / (24 * HOUR)) * 24 * HOUR - 40 * HOUR
  const [breakfast, lunch] = [120 + some(60), 300 + some(60)] as const
  const steps: [minute: number, what: Press | Device][] = [
    [0, 'clock in'],
    [breakfast, 'begin break'],
    [breakfast + 30, 'end break'],
    [lunch, 'begin break'],
    [lunch + 30, 'end break'],
    [540, 'clock out'],
  ]
  const forgets = roll() < 0.2
  if (forgets) steps.splice([2, 4, 5][some(3)]!, 1)
  if (roll() < 0.6) steps.push([60 + some(420) + 0.25, 'switch job'])
  // Whoever sees that the other device doesn't show their break begins it there, too.
  if (roll() < 0.2) steps.push([(some(2) ? breakfast : lunch) + 0.05, 'begin break'])
  // Signals come and go.
  for (let change = some(8); change > 0; change--) steps.push([some(530) + 0.5, devices[some(2)]!])
  const told: string[] = []
  /** Minutes of work in each shift. */
  const worked = new Map<string, number>()
  let at = ''
  let since: number | null = null
  let rested = 0
  const stop = (minute: number) => {
    if (since !== null) worked.set(at, worked.get(at)! + minute - since)
    since = null
  }
  await backend.sql('delete from time_entries where worker = $1', [sam])
  for (const [minute, what] of steps.sort(([one], [other]) => one - other)) {
    const now = morning + minute * MINUTE
    if (what instanceof Device) {
      what.hasSignal = !what.hasSignal
      what.lost = true
      told.push(`${minute} ${what.name} ${what.hasSignal ? 'finds' : 'loses'} its signal`)
      await what.look(now)
      continue
    }
    // What the device at hand doesn't offer is done on the other one, if that does.
    const [one, other] = roll() < 0.6 ? devices : [devices[1], devices[0]]
    let used = one
    let shift = await one.press(what, now)
    if (!shift) shift = await (used = other).press(what, now)
    told.push(`${minute} ${shift ? used.name : 'nothing'}: ${what}`)
    if (!shift) continue
    // Whoever begins a break anew had forgotten to end the last one.
    if (what === 'begin break' && since === null && minute > rested + 1) worked.set(at, Number.POSITIVE_INFINITY)
    if (what === 'begin break') rested = minute
    if (what !== 'end break') stop(minute)
    if (what === 'clock in' || what === 'switch job') worked.set((at = shift.id), 0)
    if (what !== 'begin break' && what !== 'clock out') since ??= minute
  }
  for (const device of [...devices, ...devices]) {
    device.hasSignal = true
    await device.look(morning + 24 * HOUR)
  }
  // Nobody can know until when they worked.
  if (since !== null) worked.set(at, Number.POSITIVE_INFINITY)
  const shifts = (await client.rpc('my_time_entries').throwOnError()).data as unknown as Shift[]
  const wrong = shifts.filter((shift) => {
    const differs = Math.abs(netHoursOf(shift as object) * 60 - (worked.get(shift.id) ?? 0)) > 0.1
    return (differs || !shift.clock_out) && !shift.flagged_review
  })
  const flagged = shifts.filter(({ flagged_review }) => flagged_review).length
  const isSure = !forgets && devices.every(({ ahead, lost }) => !ahead && !lost)
  if (shifts.length === worked.size && !wrong.length && !(isSure && flagged)) return
  const sums = shifts.map((shift) => `${netHoursOf(shift as object) * 60} minutes for ${worked.get(shift.id)}`)
  return [`day ${seed}: ${sums.join(', ')}`, ...told].join('\n')
}

test('no work is lost or paid twice unseen, whichever device knows of it', async () => {
  for (let day = SEED; day < SEED + DAYS; day++) expect(await faultOf(day)).toBeUndefined()
})
