/*
 * Draws the clock from `crew.openEntry`: the button, the job and cost fields, the status, the
 * break and today's hours. `showClock` draws all of it and starts the timer anew; in between,
 * `onTick` redraws only what changes with time, or asks for a refresh once the shift is overdue. A
 * job chosen by hand is kept in the `data-chosen` attribute of the job field: `holdJob` writes it,
 * `jobShown` reads it, and `showClock` deletes it once a shift is open.
 */
import { breakMin, fmtHrs, hrs } from '../../business/hours'
import { hoursIn, overtimeRule } from '../../business/pay'
import { todayOf } from '../../business/pay-period'
import { put } from '../../core/controls'
import { fmtSince, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { $, T } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { crew, whereNext } from '../context'
import { countedShifts } from '../hours'
import type { Shift } from '../shift'
import { elapsedText, todayText } from './figures'
import { isOverdue } from './open-shift'

const TICK = 30_000
/**
 * In hours. The reminder shows above this, so not yet at exactly 8.
 */
const LONG = 8

/** Draws the clock as it stands, and every half minute while somebody is on it. */
export function showClock(): void {
  // Every call starts a timer of its own; without this they would pile up. When nobody is on the
  // clock, `crew.tick` becomes null.
  if (crew.tick) clearInterval(crew.tick)
  crew.tick = crew.openEntry && window.setInterval(onTick, TICK)
  const shift = crew.openEntry
  const button = $<HTMLButtonElement>('clock-btn')!
  button.className = `btn-clock ${shift ? 'out' : 'in'}`
  label(button, shift ? 'clock.out' : 'clock.in', shift ? 'Clock out' : 'Clock in')
  for (const id of ['job-select', 'cost-cat']) $<HTMLSelectElement>(id)!.disabled = Boolean(shift)
  // Otherwise the old choice would come back after clocking out, in place of what `whereNext`
  // finds.
  if (shift) delete $('job-select')!.dataset.chosen
  const job = jobShown()
  put('job-select', job, crew.jobName[job])
  if (shift) {
    if (shift.cost_category) choose('cost-cat', shift.cost_category)
  } else showClockedOut()
  $('clock-actions')!.hidden = $('onclock-bar')!.hidden = !shift
  showBreak(shift)
  showTime()
}

/** The job of the shift that goes on, or else what somebody has chosen, or where they are about to work. */
export function jobShown(): string {
  if (crew.openEntry) return crew.openEntry.job_id ?? ''
  const { chosen } = $('job-select')!.dataset
  // An empty string is a choice, too: no specific job. Only a missing attribute, or a job that
  // `crew.jobName` no longer has, leads to `whereNext`.
  const isOffered = !chosen || crew.jobName[chosen] !== undefined
  return chosen !== undefined && isOffered ? chosen : whereNext(crew)
}

/** What somebody has chosen by hand holds until they clock in. */
export function holdJob(job: string | null | undefined): void {
  $('job-select')!.dataset.chosen = job ?? ''
}

export function showClockedOut(): void {
  label($('clock-status')!, 'clock.clockedout', "You're clocked out.")
}

/** A text that depends on the state. The key lets it follow the language. */
export function label(element: HTMLElement, key: string, text: string): void {
  element.dataset.i18n = key
  element.textContent = T(key, text)
}

function onTick(): void {
  const shift = crew.openEntry
  // Overdue is judged by the corrected time. Without signal the shift just goes on being shown,
  // and a later tick asks again.
  if (shift && !isOffline() && isOverdue(shift, rightNow().getTime())) {
    // Stops the timer first, so that a slow refresh isn't asked for again at the next tick.
    // `showClock` starts a new one.
    clearInterval(crew.tick!)
    crew.refresh()
  } else showTime()
}

function showTime(): void {
  const shift = crew.openEntry
  const now = new Date()
  const elapsed = hrs(shift?.clock_in, now.toISOString())
  if (shift) {
    const job = crew.jobName[shift.job_id ?? '']
    const status = $('clock-status')!
    // The line now holds live figures. With the key left on it, a change of language could put
    // "You're clocked out" over them.
    delete status.dataset.i18n
    draw(
      status,
      html`On the clock since <b>${fmtSince(shift.clock_in)}</b>${[job, shift.cost_category].map((part) => part && ` · ${part}`)} · <b class="num">${fmtHrs(elapsed)}</b> h`,
    )
    draw($('oc-job'), job ? html` · <b>${job}</b>` : html``)
    draw($('oc-elapsed'), html`${elapsedText(elapsed)}`)
  }
  // Of a day that can't be read the running shift may be only a part.
  const { hoursFrom, warehouse, lunchCfg } = crew
  // An empty warehouse list counts as read; only null, or hours from nowhere, makes the day
  // incomplete, and then the meter gets 0 instead of a part of the day.
  const isWhole = hoursFrom !== 'nowhere' && warehouse
  const hours = isWhole ? hoursIn(todayOf(lunchCfg, now), countedShifts(), lunchCfg, now) : 0
  const overtime = overtimeRule({ clock_in: now.getTime() }, lunchCfg)
  draw($('today-meter'), html`${todayText(hours, overtime).map(meterPart)}`)
  const warning = html`${pictured("⏰ You've been on the clock")} <span>${fmtHrs(elapsed)}</span> h — remember to clock out when you finish so your hours stay accurate.`
  const line = $('shift-warn')!
  line.hidden = elapsed <= LONG
  if (!line.hidden) draw(line, warning)
}

/** Each piece stands by itself, as it is translated. */
function meterPart({ text, kind }: { text: string; kind?: string }): Markup {
  return html`<span${kind && html` class="${kind}"`}>${text}</span>`
}

function showBreak(shift: Shift | null): void {
  const button = $('break-btn')!
  const status = $('break-status')!
  button.hidden = !shift || !crew._breaksCol
  // Emptied before the early return, so that the break of a finished shift doesn't stay on the
  // page.
  draw(status, html``)
  if (!shift || button.hidden) return
  const since = shift.active_break_start
  button.classList.toggle('danger', Boolean(since))
  button.classList.toggle('quiet', !since)
  draw(
    button,
    since
      ? html`<i data-ic=play></i><span class="pic">▶ </span><span data-i18n="clock.endbreak">${T('clock.endbreak', 'End break')}</span>`
      : html`<i data-ic=clock></i><span class="pic">⏸ </span><span data-i18n="clock.startbreak">${T('clock.startbreak', 'Start break')}</span>`,
  )
  // Breaks that round to 0 minutes, such as 0.4, aren't mentioned.
  const minutes = Math.round(breakMin(shift))
  if (since) draw(status, html`<span class="pic">⏸ </span><b>On break</b> since ${fmtTime(since)}`)
  else if (minutes > 0) draw(status, html`<span class="pic">☕ </span>${minutes} min of breaks logged this shift`)
}

function choose(select: string, value: string): void {
  const field = $<HTMLSelectElement>(select)!
  // A select that is given a value it has no option for turns blank, so an unknown one leaves the
  // field as it was.
  if ([...field.options].some((option) => option.value === value)) field.value = value
}
