/*
 * Runs the form that records an endorsement for a crew member. It is wired once, while the people
 * on offer are handed in anew with each draw of the crew tickets. The chosen person's trade
 * decides which endorsements can be picked, so that list is built again whenever the person, the
 * tick for all or the crew changes. Saving writes the row and reloads the view, which in turn
 * offers the people again.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { offerAnew, put, textIn } from '../../core/controls'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import type { View } from '../../core/view'
import type { Member } from './standing'

/**
 * The people last offered, kept to look up the trade of the one chosen.
 */
let crew: Member[] = []

/** Puts certificates, tickets and licences on file for people. */
export function wireEndorsementForm(compliance: View<unknown>): void {
  const page = formPage({
    formId: 'comp-end-form',
    label: '➕ Add endorsement',
    backLabel: 'Crew tickets',
    btnClass: 'cat-add',
  })!
  page.addBtn.addEventListener('click', () => say('comp-end-msg'))
  $('comp-end-all')!.closest<HTMLElement>('.tick')!.hidden = window.__tradeMode === 'single'
  for (const id of ['comp-end-worker', 'comp-end-all']) $(id)!.addEventListener('change', offerCertificates)
  $('comp-end-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('comp-end-save'), () => save(compliance))
  })
}

export function offerCrew(members: Member[], names: Map<string, string>): void {
  // Set before the certificates are offered, since those are looked up by the person's trade in
  // here.
  crew = members
  const people = crew.map(({ id }) => html`<option value="${id}">${names.get(id)}</option>`)
  offerAnew($<HTMLSelectElement>('comp-end-worker')!, html`${people}`)
  offerCertificates()
}

/** Those of the person's trade, or of the only one that the business runs. */
function offerCertificates(): void {
  const all = $<HTMLInputElement>('comp-end-all')!.checked
  const own = crew.find(({ id }) => id === textIn('comp-end-worker'))?.trade
  const only = window.__tradeMode === 'single' ? window.__primaryTrade : null
  // Null stands for no limit to a trade. It is passed when all are ticked, or when the person has
  // no trade and the business runs several.
  draw($('comp-end-type'), WF.certOptionsForTrade!(all ? null : own || only, textIn('comp-end-type')))
}

async function save(compliance: View<unknown>): Promise<void> {
  const [worker, type] = [textIn('comp-end-worker'), textIn('comp-end-type')]
  if (!worker || !type) return say('comp-end-msg', 'Pick a worker and an endorsement.', 'err')
  // One row for each person and type: entering the same type again replaces number and expiry
  // date, and a field left blank clears what was stored.
  const { error } = await supa.from('specialist_endorsements').upsert(
    {
      profile_id: worker,
      employer_id: compliance.business,
      type,
      ticket_number: textIn('comp-end-ticket').trim() || null,
      expiry_date: textIn('comp-end-expiry') || null,
      is_verified: true,
    },
    { onConflict: 'profile_id,type' },
  )
  if (error) return say('comp-end-msg', `The endorsement wasn't saved: ${explain(error.message)}`, 'err')
  say('comp-end-msg', 'Endorsement saved ✓', 'ok')
  // Person and type aren't cleared here, only what belongs to the single ticket.
  for (const id of ['comp-end-ticket', 'comp-end-expiry']) put(id, '')
  await compliance.load()
}
