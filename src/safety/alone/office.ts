/*
 * Lists a business's running lone-worker timers with the earliest deadline on top, and lets the
 * office take on an overdue one or end a timer. Reading gathers the timers and the names that
 * belong to them, drawing turns both into rows, and a tapped button leads by the row's id to an
 * update. The workers' phones write to the same table meanwhile, so both updates carry conditions
 * that must still hold when they arrive, and ask for the changed rows back.
 */
import { actingPerson } from '../../business/audit'
import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { clockTime, minutesLeft, moment, type Timer } from './timer'

interface Alone {
  running: Timer[]
  ended: Timer[]
  names: Map<string, string>
}

/** Who works alone at the moment, and who has to be called. */
view<Alone>({
  id: 'ox-checkins',
  unread: 'Who works alone could not be loaded. Somebody may be overdue: try again, or call your crews.',
  async read(business) {
    const timers = supa.from('safety_checkins').select('*').eq('employer', business)
    const past = supa.from('safety_checkins').select('*').eq('employer', business)
    // Neither list needs the other, so they are asked for together. The second holds at most 8
    // timers from the last 7 days, so the count drawn beside it stops at 8 too.
    const [running, ended] = await Promise.all([
      timers.in('status', ['active', 'overdue']).order('due_at'),
      past
        .eq('status', 'ended')
        .gte('started_at', new Date(Date.now() - 7 * 86_400_000).toISOString())
        .order('started_at', { ascending: false })
        .limit(8),
    ])
    if (running.error) throw new Error(running.error.message)
    // What is over may be missing.
    const all = { running: running.data, ended: ended.data ?? [] }
    return {
      ...all,
      names: await namesOf([...all.running, ...all.ended].flatMap(({ worker, taken_by }) => [worker, taken_by])),
    }
  },
  draw({ running, ended, names }) {
    draw(
      $('ox-ck-list'),
      html`${running.length ? running.map((timer) => row(timer, names)) : html`<li><div>Nobody is on a lone-worker timer right now.</div></li>`}
        ${ended.length > 0 && html`<li><details><summary>Ended this week (${ended.length})</summary>${ended.map((timer) => html`<p><b data-no-tr>${nameOf(timer, names)}</b> · ${moment(timer.started_at)} → ${clockTime(timer.ended_at)}</p>`)}</details></li>`}`,
    )
  },
  respond: {
    take: (id) => take(id),
    end: (id, { running, names }) => end(running.find((timer) => timer.id === id)!, names),
  },
  blank: () => $('ox-ck-list')?.replaceChildren(),
  every: 60_000,
})

function row(timer: Timer, names: Alone['names']): Markup {
  const { id, interval_min, started_at, last_ok_at, status, taken_at, taken_by } = timer
  const left = minutesLeft(timer)
  // Either sign is enough: the clock here or the stored status. A deadline 40 seconds past rounds
  // to -1 and shows 1 min; a stored overdue with 2 minutes left by this clock shows 0 min, not -2.
  // The button to take it on waits for the stored status.
  const late = left < 0 || status === 'overdue'
  return html`<li data-id="${id}"><div><b data-no-tr>${nameOf(timer, names)}</b>
    ${late ? html`<span class="pill overdue">OVERDUE ${Math.max(0, -left)} min — call them</span>` : html`<span class="pill paid">next in ${left} min</span>`}
    <small>every ${interval_min ?? 60} min · started ${moment(started_at)}${last_ok_at && ` · last OK ${moment(last_ok_at)}`}</small>
    ${taken_at && html`<small>${names.get(taken_by ?? '') ?? 'Somebody'} is on it since ${clockTime(taken_at)}</small>`}
    <div class="acts">${status === 'overdue' && !taken_at && html`<button type="button" class="btn" data-do="take">I’m on it</button>`}
      <button type="button" class="btn quiet" data-do="end">End timer</button></div></div></li>`
}

const nameOf = ({ worker }: Timer, names: Alone['names']) => names.get(worker) ?? 'Worker'

/** Until somebody does so, everybody in the office is told again and again. */
function take(id: string): Promise<boolean> {
  const taken = { taken_at: new Date().toISOString(), taken_by: actingPerson() }
  // The first to take it keeps it: once taken_at is filled, a second update matches no row.
  return hasChanged(supa.from('safety_checkins').update(taken).eq('id', id).is('taken_at', null).select('id'))
}

/** For a phone that was lost or has run out: nobody can check in on it any more. Whoever has checked in since still counts on the timer. */
async function end(timer: Timer, names: Alone['names']): Promise<boolean> {
  const sure = await openDialog({
    title: `End the timer of ${nameOf(timer, names)}?`,
    note: 'Only when you know that they are safe: nobody is warned any more if they don’t check in.',
    okText: 'They are safe — end it',
    danger: true,
  })
  if (!sure) return false
  const ended = { status: 'ended', ended_at: new Date().toISOString() }
  // The deadline is the one on the list when the button was tapped. If that was 10:00 and the
  // worker checks in at 9:58 for 60 minutes, it is 10:58 by now and nothing matches.
  const unheard = supa.from('safety_checkins').update(ended).eq('id', timer.id).eq('due_at', timer.due_at)
  // One that has already ended keeps its first ended_at.
  return hasChanged(unheard.neq('status', 'ended').select('id'))
}
