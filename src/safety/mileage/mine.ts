/*
 * Shows crew members the drives they logged this month, with the total distance and the money
 * still owed, and lets them add a drive or delete one that hasn't been paid back. Adding and
 * deleting both end in a fresh read, so totals and list come from the database. While a drive is
 * being entered, the distance is filled in from the two addresses unless somebody typed it.
 */
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fixed, fmtDate, money, today10 } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { answerPress } from '../press'

type Drive = Database['public']['Tables']['mileage_logs']['Row']

/**
 * Limits the rows and not the sums, which cover the whole month.
 */
const SHOWN = 8

/** What a crew member drove for work this month. */
const mileage = view<Drive[]>({
  id: 'fx-mileage',
  unread: 'Your drives could not be loaded.',
  read() {
    // The first seven characters are year and month: 2026-03-10 gives 2026-03-01.
    const month = `${today10().slice(0, 7)}-01`
    return pageAll<Drive>((from, to) =>
      supa
        .from('mileage_logs')
        .select('*')
        .in('worker', WF.worker!.selves)
        .gte('log_date', month)
        .order('log_date', { ascending: false })
        .order('id')
        .range(from, to),
    )
  },
  draw(all) {
    const km = all.reduce((sum, drive) => sum + drive.km, 0)
    // Drives already paid back and drives without an amount add nothing: 12, 8 paid back and one
    // without an amount make 12 owed.
    const owed = all.reduce((sum, { amount, reimbursed_at }) => sum + (reimbursed_at ? 0 : (amount ?? 0)), 0)
    const sum = html`<b>${fixed(km, 1)} km</b> this month${owed > 0 && ` · ${money(owed)} owed to you`}`
    draw($('fx-mi-sum'), all.length ? sum : html``)
    const none = html`<li><div>No drives logged this month.</div></li>`
    draw($('fx-mi-list'), all.length ? html`${all.slice(0, SHOWN).map(row)}` : none)
  },
  blank: () => $('fx-mi-list')?.replaceChildren(),
  wire: () => answerPress('fx-mi-add', log),
  respond: {
    async remove(id, all) {
      const drive = all.find((one) => one.id === id)!
      const note = `${wayOf(drive)} · ${fmtDate(drive.log_date)} · ${fixed(drive.km, 1)} km`
      if (!(await openDialog({ title: 'Delete this drive?', note, okText: 'Delete', danger: true }))) return
      // A delete that matches no row is no error to the database. Asking for the ids back shows
      // whether a row really went.
      await hasChanged(supa.from('mileage_logs').delete().eq('id', id).select('id'))
      await mileage.load()
    },
  },
})

/**
 * One address stands alone, two are joined by an arrow. With neither, the purpose is used, and
 * “Drive” if that is missing too.
 */
function wayOf({ from_label, to_label, purpose }: Drive): string {
  return [from_label, to_label].filter(Boolean).join(' → ') || purpose || 'Drive'
}

/**
 * A drive that was paid back shows a pill in place of the delete button.
 */
function row(drive: Drive): Markup {
  const { id, log_date, purpose, km, reimbursed_at } = drive
  const way = wayOf(drive)
  return html`<li data-id="${id}"><div><b>${way}</b><small>${fmtDate(log_date)}${purpose && ` · ${purpose}`}</small></div>
    <b class="amount">${fixed(km, 1)} km</b>
    ${
      reimbursed_at
        ? html`<span class="pill paid">paid back</span>`
        : html`<button type="button" class="btn bare icon-only" data-do="remove" title="Delete" aria-label="Delete the drive ${way}"><i data-ic=close></i></button>`
    }</li>`
}

async function log(): Promise<void> {
  const id = uuid()
  // Not awaited yet: the promise settles when the dialog is done, but fillDistance needs its
  // fields while it is open. This relies on hasSent putting the dialog in the page before it
  // returns.
  const sent = hasSent({
    title: 'Log a drive',
    fields: [
      { name: 'from', label: 'From', placeholder: 'Start address (autocompletes)' },
      { name: 'to', label: 'To', placeholder: 'Destination address' },
      {
        name: 'km',
        label: 'Kilometres',
        type: 'number',
        required: true,
        placeholder: 'auto-filled from the addresses — or type it',
      },
      {
        name: 'purpose',
        label: 'Purpose',
        type: 'select',
        options: ['Between stops', 'Supplies run', 'To first stop', 'Other'],
      },
      { name: 'date', label: 'Date', type: 'date', value: today10() },
    ],
    // Written as a negation so that text which is no number fails as well: “abc” and -1 get the
    // message, 0 passes. An empty field would count as 0 here, so it is left to the required mark.
    validate: ({ km }) => !(Number(km) >= 0) && 'Enter the kilometres.',
    // The kilometres are kept to one decimal, so 12.34 is stored as 12.3. The id comes from
    // outside, so another try after a failure is still the same drive.
    async save({ from, to, km, purpose, date }) {
      const { user, profile } = WF.worker!
      const { error } = await saveNew('mileage_logs', {
        id,
        employer: profile.employer!,
        worker: user.id,
        log_date: date || today10(),
        from_label: from.trim() || null,
        to_label: to.trim() || null,
        km: Math.round(Number(km) * 10) / 10,
        purpose,
      })
      return error && `Couldn't save: ${explain(error.message)}`
    },
  })
  fillDistance()
  if (await sent) await mileage.load()
}

/** Fills in the way by road once both addresses are known, unless somebody typed the kilometres. */
function fillDistance(): void {
  const [from, to, km] = ['from', 'to', 'km'].map((name) => $<HTMLInputElement>(`dlg-${name}`)!) as [
    HTMLInputElement,
    HTMLInputElement,
    HTMLInputElement,
  ]
  // The last value put in by fill. If the field holds anything else, somebody typed it and it must
  // not be overwritten.
  let filled = ''
  let asking = false
  const fill = async (): Promise<void> => {
    // One question at a time: a change made while asking is dropped here and caught by the
    // comparison after the answer. An emptied kilometre field may be filled again.
    if (asking || !from.value.trim() || !to.value.trim() || (km.value && km.value !== filled)) return
    asking = true
    const way = [from.value, to.value]
    const distance = await WF.driveKm?.(from, to)
    // Must be lifted before fill calls itself below, or that call would return at once.
    asking = false
    // Somebody may have corrected an address meanwhile, or typed the kilometres.
    if (from.value !== way[0] || to.value !== way[1]) return fill()
    // The field is checked again, because it was free to change while the answer was on its way.
    if (km.value && km.value !== filled) return
    // What was filled in before belongs to another way.
    const found = distance?.toFixed(1) ?? ''
    // Nothing to do when the distance is the same, or when none was found and the field is empty.
    // If none was found but an earlier 12.3 still stands there, it is cleared.
    if (found === km.value) return
    km.value = filled = found
    // Setting a value from code raises no input event, so listeners on the field would miss it
    // without this.
    km.dispatchEvent(new Event('input', { bubbles: true }))
  }
  for (const field of [from, to]) {
    field.dataset.address = '1'
    field.addEventListener('change', fill)
  }
}
