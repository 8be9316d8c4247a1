import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { getLoc } from '../../core/device/position'
import { explain, isConnectionLost } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { clockAhead } from '../../core/right-time'
import { saveAlong } from '../../core/save-new'
import { keepRead, lastRead } from '../../core/sync/reads'
import { type View, view } from '../../core/view'
import { clockTime, minutesLeft, moment, type Timer } from './timer'

const INTERVALS = new Map([
  [30, '30 min'],
  [45, '45 min'],
  [60, '60 min'],
  [90, '90 min'],
  [120, '2 h'],
])

const ENDED = 'This timer was ended meanwhile, so nobody watches over it. If you still work alone, start a new one.'

interface Alone {
  timer: Timer | null
}

/** The timer of a crew member who works alone. */
const checkin: View<Alone> = view<Alone>({
  id: 'fx-checkin',
  unread: 'Your check-in timer could not be loaded. If you work alone now, call the office.',
  async read(me) {
    const { data, error } = await supa
      .from('safety_checkins')
      .select('*')
      .in('worker', WF.worker!.selves)
      .in('status', ['active', 'overdue'])
      .order('started_at', { ascending: false })
      .limit(1)
      .retry(false)
    if (!error) return remember(data[0] ?? null)
    // Without signal the time runs on all the same.
    const timer: Timer | null = lastRead(keptAs(me))
    if (!timer) throw new Error(error.message)
    return { timer }
  },
  draw: ({ timer }) => draw($('ck-body'), timer ? running(timer) : idle()),
  // A second timer beside one that can't be seen would raise a false alarm.
  blank: () => $('ck-body')?.replaceChildren(),
  respond: {
    start,
    ok: (_id, { timer }) =>
      change(
        timer!,
        { last_ok_at: new Date().toISOString(), due_at: dueIn(timer!.interval_min), status: 'active' },
        'check in',
      ),
    end: (_id, { timer }) => change(timer!, { status: 'ended', ended_at: new Date().toISOString() }, 'end'),
  },
  wire() {
    setInterval(() => checkin.data?.timer && checkin.redraw(), 30_000)
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && checkin.load())
  },
})

const keptAs = (worker: string) => `safety_checkin_${worker}`

function remember(timer: Timer | null): Alone {
  keepRead(keptAs(checkin.business), timer)
  // It has started, whatever became of the answer: the next one is another timer.
  if (timer?.id === id) id = uuid()
  // What went wrong before is over once there is another deadline.
  if (timer?.due_at !== checkin.data?.timer?.due_at) say('ck-msg')
  return { timer }
}

const dueIn = (minutes: number | null) => new Date(Date.now() + (minutes || 60) * 60_000).toISOString()

function idle(): Markup {
  const chosen = Number($<HTMLSelectElement>('ck-interval')?.value) || 60
  const choices = [...INTERVALS].map(
    ([minutes, label]) => html`<option value="${minutes}"${minutes === chosen && html` selected`}>${label}</option>`,
  )
  return html`<h3><i data-ic=shield></i> Working alone?</h3>
    <p class="note">Start a check-in timer. If you don't tap "I'm OK" before it runs out, the office is alerted to call you.</p>
    <div class="acts"><label for="ck-interval">Every</label><select id="ck-interval">${choices}</select>
      <button type="button" class="btn" data-do="start"><i data-ic=play></i>Start check-in</button></div>`
}

function running(timer: Timer): Markup {
  // The office's clock raises the alarm. On a phone whose own is wrong, the deadline reads as that one will show it.
  const due_at = new Date(Date.parse(timer.due_at) + clockAhead()).toISOString()
  const left = minutesLeft({ due_at })
  const late = left < 0
  // A page that nobody has touched yet may not.
  if (late && navigator.userActivation?.hasBeenActive) navigator.vibrate?.([300, 150, 300])
  return html`<h3><i data-ic=shield></i> Lone-worker check-in <span class="pill ${late ? 'overdue' : 'paid'}">${late ? 'OVERDUE' : 'active'}</span></h3>
    <p role="status">${late ? html`<b class="late">Overdue by ${-left} min — tap I'm OK now</b>` : html`Next check-in in <b>${left} min</b> (${clockTime(due_at)})`}</p>
    <div class="acts"><button type="button" class="btn" data-do="ok"><i data-ic=check></i>I'm OK</button>
      <button type="button" class="btn quiet" data-do="end">End shift / stop timer</button></div>
    <p class="note">Every ${timer.interval_min ?? 60} min · started ${moment(timer.started_at)}</p>`
}

/** However often it is sent, it is one timer. */
let id = uuid()

async function start(): Promise<void> {
  const { user, profile } = WF.worker!
  const interval = Number($<HTMLSelectElement>('ck-interval')?.value) || 60
  const place = await getLoc()
  const { error } = await saveAlong('safety_checkins', {
    id,
    employer: profile.employer!,
    worker: user.id,
    interval_min: interval,
    last_ok_at: new Date().toISOString(),
    due_at: dueIn(interval),
    status: 'active',
    lat: place?.lat ?? null,
    lng: place?.lng ?? null,
  })
  if (error) return refuse('start', error)
  id = uuid()
  await checkin.load()
  if (!checkin.data?.timer) say('ck-msg', "Your timer isn't running. Start it again, or call the office.", 'err')
}

async function refuse(what: string, { message }: { message: string }): Promise<void> {
  say('ck-msg', `Couldn't ${what}: ${explain(message)}`, 'err')
  // It may be stored though its answer got lost: then the timer says so.
  if (isConnectionLost(message)) await checkin.load()
}

async function change(timer: Timer, to: Partial<Timer>, what: 'check in' | 'end'): Promise<void> {
  const { data, error } = await supa.from('safety_checkins').update(to).eq('id', timer.id).select('*')
  if (error) return refuse(what, error)
  // One that has ended meanwhile, here or in the office, doesn't run on.
  if (!data[0]) {
    await checkin.load()
    if (what === 'check in' && !checkin.data?.timer) say('ck-msg', ENDED, 'warn')
    return
  }
  Object.assign(checkin.data!, remember(data[0].status === 'ended' ? null : data[0]))
  checkin.redraw()
}
