import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { followView } from '../../core/follow-view'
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
const alone = view<Alone>({
  id: 'ox-checkins',
  unread: 'Who works alone could not be loaded. Somebody may be overdue: try again, or call your crews.',
  async read(business) {
    const timers = supa.from('safety_checkins').select('*').eq('employer', business)
    const past = supa.from('safety_checkins').select('*').eq('employer', business)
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
    return { ...all, names: await namesOf([...all.running, ...all.ended].map(({ worker }) => worker)) }
  },
  draw({ running, ended, names }) {
    const nameOf = ({ worker }: Timer) => names.get(worker) ?? 'Worker'
    draw(
      $('ox-ck-list'),
      html`${running.length ? running.map((timer) => row(timer, nameOf(timer))) : html`<li><div>Nobody is on a lone-worker timer right now.</div></li>`}
        ${ended.length > 0 && html`<li><details><summary>Ended this week (${ended.length})</summary>${ended.map((timer) => html`<p><b>${nameOf(timer)}</b> · ${moment(timer.started_at)} → ${clockTime(timer.ended_at)}</p>`)}</details></li>`}`,
    )
  },
  blank: () => $('ox-ck-list')?.replaceChildren(),
  wire: (element) => followView(element, alone.load, 60_000),
})

function row(timer: Timer, name: string): Markup {
  const { interval_min, started_at, last_ok_at, status } = timer
  const left = minutesLeft(timer)
  const late = left < 0 || status === 'overdue'
  return html`<li><div><b data-no-tr>${name}</b><small>every ${interval_min ?? 60} min · started ${moment(started_at)}${last_ok_at && ` · last OK ${moment(last_ok_at)}`}</small></div>
    ${late ? html`<span class="pill overdue">OVERDUE ${Math.max(0, -left)} min — call them</span>` : html`<span class="pill paid">next in ${left} min</span>`}</li>`
}
