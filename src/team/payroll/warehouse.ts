/*
 * Lists the warehouse shifts that somebody must decide on before they count in payroll, and
 * carries those decisions out. `drawWarehouse` makes a block for each kind of open question; its
 * rows carry the shift's id, and its buttons an action name that is a key of `decisions`. Each
 * decision checks the right to change pay, asks for details where it needs them, and writes to the
 * database. The writes end in `settled`, which either reports the failure or logs the decision and
 * loads the page's data anew.
 */
import { logAudit } from '../../business/audit'
import { instantOf, localTime, workDate, workTime } from '../../business/calendar'
import { fmtHrs } from '../../business/hours'
import { offerCrew } from '../../business/people/choices'
import { settingsOf, todayAt } from '../../business/settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { load, manager, timePart } from '../manager'
import type { Team, UnsettledShift } from '../team'
import { mayChangePay, mayPay } from './rights'

/** The warehouse's hours on their way into payroll: what counts, and what somebody has to decide first. */
export function drawWarehouse({ warehouse }: Team): void {
  // `forgotten` may be absent from the data and then counts as an empty list.
  const { enabled_from, has_shifts, unassigned, duplicates, before_cutover: early, forgotten = [] } = warehouse
  const from = fmtDate(enabled_from)
  // A kind without shifts leaves false in its place, which the test for `isSettled` relies on.
  const blocks = [
    unassigned.count > 0 &&
      block(
        `${fmtHrs(unassigned.hours)} warehouse hours are not assigned to a payroll worker.`,
        'Resolve before paying.',
        unassigned.shifts,
        html`<select aria-label="Team person"></select>${button('assign', 'Assign')}${button('exclude', 'Exclude')}`,
        'bad',
      ),
    duplicates.length > 0 &&
      block(
        `${duplicates.length} warehouse shift${duplicates.length === 1 ? ' overlaps' : 's overlap'} time already recorded for the same worker.`,
        `They are not counted until you decide — exclude the warehouse shift, or fix the other entry in ${timePart()}.`,
        duplicates,
        html`${button('end', 'Set the end')}${button('exclude', 'Exclude warehouse shift')}`,
      ),
    forgotten.length > 0 &&
      block(
        `${forgotten.length} warehouse shift${forgotten.length === 1 ? ' was' : 's were'} never clocked out.`,
        'They are not counted until you say when the work was over.',
        forgotten,
        html`${button('end', 'Set the end')}${button('exclude', 'Exclude')}`,
      ),
    early.length > 0 &&
      block(
        `${early.length} warehouse shift${early.length === 1 ? '' : 's'} from before ${from}.`,
        'Not counted until you include them — exclude any you already paid another way.',
        early,
        html`${button('include', 'Include')}${button('exclude', 'Exclude')}`,
      ),
  ]
  const isSettled = !blocks.some(Boolean)
  const counting = html`<p class="note">Warehouse hours count in payroll from ${from}.${isSettled && ' Nothing to resolve.'}
    ${mayPay() && html`<button type="button" class="mini" data-do="disable">Switch off…</button>`}</p>`
  const offer = html`<section class="unsettled"><h3>Warehouse hours are not in payroll yet.</h3>
    <p class="note">Turn this on and warehouse shifts from today count in each Team person's pay, once, with overtime on the combined day. Earlier shifts are listed for you to include or exclude.</p>
    ${mayPay() && button('enable', 'Include warehouse hours in payroll')}</section>`
  const place = $('wh-pay-exc')
  // The blocks are drawn whether or not warehouse hours are switched on. Below them stands the
  // line that says since when they count, or, if they don't count yet, the offer to include them,
  // and that only where there are shifts at all.
  draw(place, html`${blocks}${enabled_from ? counting : has_shifts && offer}`)
  // The lists of people are filled after drawing, one for each unassigned shift. A list that can't
  // be read leaves a warning in the console and the rest of the page as it is.
  for (const select of place?.querySelectorAll('select') ?? []) {
    offerCrew(select, manager.business, { none: '— Team person —' }).catch(console.warn)
  }
}

function block(title: string, note: string, shifts: UnsettledShift[], actions: Markup, tone = ''): Markup {
  const rules = settingsOf(manager.business)
  // The `data-id` on the row tells the decisions which shift a button belongs to. Somebody who may
  // not pay sees the same rows without buttons.
  const row = ({ id, person, crew, location, clock_in, hours }: UnsettledShift) => html`<li data-id="${id}">
    <div><b data-no-tr>${person ?? crew ?? 'Crew row'}</b><small data-no-tr>${location || '—'} · ${workDate(clock_in, rules)}, ${workTime(clock_in, rules)} · ${fmtHrs(hours)} h</small></div>
    ${mayPay() && html`<div class="acts">${actions}</div>`}</li>`
  return html`<section class="unsettled ${tone}"><h3>${title}</h3><p class="note">${note}</p><ul class="rows">${shifts.map(row)}</ul></section>`
}

function button(act: string, label: string): Markup {
  return html`<button type="button" class="mini" data-do="${act}">${label}</button>`
}

/** What can be decided about a shift, and that they count at all. */
export const decisions = {
  enable: () => mayChangePay() && enable(),
  // The start day is there whenever this is pressed, because the button is drawn only when
  // `enabled_from` is set.
  disable: (_id: string, { warehouse }: Team) => mayChangePay() && disable(warehouse.enabled_from!),
  include: (shift: string) => mayChangePay() && resolve(shift, 'include', { p_note: 'Included in payroll' }),
  assign(shift: string, _all: unknown, pressed: HTMLElement) {
    if (!mayChangePay()) return
    // The list stands beside the button in the same row, so the parent leads to the choice for
    // this shift and not to that of another row.
    const p_person = pressed.parentElement!.querySelector('select')!.value
    return p_person ? resolve(shift, 'assign', { p_person }) : toast('Pick who worked this shift, then Assign.')
  },
  exclude: (shift: string) => mayChangePay() && exclude(shift),
  end: (shift: string) => mayChangePay() && setEnd(shift),
}

async function setEnd(id: string): Promise<void> {
  const rules = settingsOf(manager.business)
  const { forgotten, duplicates } = manager.team.warehouse
  // Sought among these two kinds because only their blocks have a "Set the end" button.
  const { clock_in, clock_out, person } = [...forgotten, ...duplicates].find((shift) => shift.id === id)!
  const values = await openDialog({
    title: 'When did this shift end?',
    note: `${person ?? 'Crew row'}, clocked in ${workDate(clock_in, rules)}, ${workTime(clock_in, rules)}`,
    fields: [
      { name: 'end', label: 'Clock out', type: 'datetime-local', value: localTime(clock_out, rules), required: true },
    ],
    okText: 'Save',
  })
  // The field gives a time of day without a zone. `instantOf` reads it by the business's rules, as
  // `localTime` wrote the proposed value by them, and what is sent is the instant in UTC.
  if (values) await resolve(id, 'end', { p_end: instantOf(values.end, rules).toISOString() })
}

async function exclude(shift: string): Promise<void> {
  const values = await openDialog({
    title: 'Exclude this warehouse shift from payroll',
    note: "The shift stays on record; it just won't be paid. Say why.",
    fields: [{ name: 'reason', label: 'Reason', placeholder: 'e.g. already paid as a manual shift', required: true }],
    okText: 'Exclude',
  })
  if (values) await resolve(shift, 'exclude', { p_note: values.reason.trim() })
}

async function resolve(
  p_id: string,
  p_action: string,
  more: { p_person?: string; p_note?: string; p_end?: string },
): Promise<void> {
  // Kept from before the call, so the log names the business the decision was made for even if the
  // page shows another one by the time the answer comes.
  const { business } = manager
  const { error } = await supa.rpc('resolve_warehouse_shift', { p_id, p_action, ...more })
  await settled(p_id, error, business)
}

/** From the day that it is where the business works. */
async function enable(): Promise<void> {
  const sure = await openDialog({
    title: 'Include warehouse hours in payroll?',
    note: 'Warehouse shifts from today on are owed to your people like any other hours. You can switch it off again.',
    okText: 'Include them',
  })
  if (!sure) return
  const { business } = manager
  const payroll_warehouse_from = todayAt(business)
  // With the conflict on `client_id`, this creates the settings row if there is none and otherwise
  // changes just this one column.
  const row = { client_id: business, payroll_warehouse_from }
  const { error } = await supa.from('client_settings').upsert(row, { onConflict: 'client_id' })
  // The settings held in memory follow only once the database has accepted the change; after a
  // refusal they stay as they were.
  if (!error) settingsOf(business).payroll_warehouse_from = payroll_warehouse_from
  await settled('enable', error, business)
}

/**
 * Stops warehouse pay for shifts to come and asks about those since `from`. If it was switched on
 * only today, the proposal is to take them out again; with an earlier start, to keep them. The
 * empty option becomes false in `p_keep`.
 */
async function disable(from: string): Promise<void> {
  const { business } = manager
  const values = await openDialog({
    title: 'Take warehouse hours out of payroll?',
    note: 'Warehouse shifts to come are not owed any more.',
    fields: [
      {
        name: 'keep',
        label: `Those since ${fmtDate(from)}`,
        type: 'select',
        value: from === todayAt(business) ? '' : 'yes',
        options: [
          { value: 'yes', label: 'stay in payroll' },
          { value: '', label: 'leave it, too' },
        ],
      },
    ],
    okText: 'Switch off',
  })
  if (!values) return
  const { error } = await supa.rpc('stop_warehouse_pay', { p_employer: business, p_keep: Boolean(values.keep) })
  if (!error) settingsOf(business).payroll_warehouse_from = null
  await settled('disable', error, business)
}

async function settled(what: string, error: { message: string } | null, business: string): Promise<void> {
  // After a failure nothing is logged or reloaded, so the shift stays listed and can be tried
  // again.
  if (error) return toast(`Couldn't save: ${explain(error.message)}`)
  void logAudit('payroll', 'warehouse_exception', what, '', null, business)
  await load()
}
