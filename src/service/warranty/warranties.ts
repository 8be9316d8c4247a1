/*
 * Reads the warranties of a business, draws them as searchable cards, and opens the dialogs that
 * add, edit and delete them. Drawing works from a list and a map of jobs the caller passes in and
 * fetches nothing itself. A card's state comes from warrState, which weighs the stored status
 * against the expiry date. On saving, the form goes one of two ways: an existing record sends its
 * changes through saveChanges, a new one is inserted by addWarranty. Each way ends in a text that
 * says what went wrong, or in nothing.
 */
import { whenWritten } from '../../business/customers/customers'
import { NOBODY_MEANT } from '../../business/customers/whom'
import { offerJobs } from '../../business/jobs/choices'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import { actionsButton } from '../../core/sheet'
import { faultOf, saveChanges } from '../written'
import { card, fact } from './card'
import { customerMeant } from './customer'
import { coveragePeriod, type Warranty, warrState } from './warranty'

const STATES = {
  active: html`<span class="pill paid">Active</span>`,
  expiring: html`<span class="pill unpaid">Expiring soon</span>`,
  expired: html`<span class="pill overdue">Expired</span>`,
  void: html`<span class="pill plain">Void</span>`,
}

/** The warranties of a business, the newest first. */
export function readWarranties(business: string): Promise<Warranty[]> {
  // Rows made at the same moment have no order of their own by created_at. The id settles it, so
  // that a row can't turn up on two pages or fall between them.
  return pageAll((from, to) =>
    supa
      .from('warranties')
      .select('*')
      .eq('employer', business)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

/**
 * The search box must be on the page already, since its text is read anew at each drawing. An
 * empty box shows the whole list, because each string includes the empty one.
 */
export function drawWarranties(warranties: Warranty[], jobs: Map<string, string>): void {
  const wanted = $<HTMLInputElement>('warr-find')!.value.trim().toLowerCase()
  // Item and name are searched as one text, so "furnace holt" finds a "Furnace" of "Holt". The
  // fallback keeps the word "null" out of it.
  const shown = warranties.filter(({ item, customer_name }) =>
    `${item} ${customer_name ?? ''}`.toLowerCase().includes(wanted),
  )
  draw(
    $('warr-list'),
    html`${shown.length ? shown.map((warranty) => warrantyCard(warranty, jobs)) : nothing(warranties.length > 0)}`,
  )
}

/**
 * Tells a search without hits from a business that has no warranties at all; the caller decides by
 * the length of the unfiltered list.
 */
function nothing(filtered: boolean): Markup {
  if (filtered) return html`<li class="none">No warranties match this search.</li>`
  return html`<li class="none"><span>No warranties yet. Log the coverage you give customers on installs &amp; jobs — then track callbacks against it and never bill for covered work by mistake. Hit <b>${pictured('＋ Add warranty')}</b>.</span></li>`
}

/**
 * A warranty without a job looks up the empty key. One with a single date still gets a period, in
 * which coveragePeriod puts "…" for the open end.
 */
function warrantyCard(warranty: Warranty, jobs: Map<string, string>): Markup {
  const { id, item, customer_name, job_id, start_date, expiry_date, coverage, terms } = warranty
  const state = warrState(warranty)
  return card(
    { id, title: item, kind: 'Warranty', pill: STATES[state], past: state === 'expired' || state === 'void' },
    [
      fact('user', theirs(customer_name)),
      fact('doc', theirs(jobs.get(job_id ?? ''))),
      fact('calendar', start_date || expiry_date ? coveragePeriod(warranty) : 'No dates set'),
      fact('shield', theirs(coverage)),
      fact('edit', theirs(terms)),
    ],
    html`<button type="button" class="mini" data-do="claim"><i data-ic=add></i>Log callback</button>
      ${actionsButton(item || 'Warranty')}`,
  )
}

export async function warrForm(business: string, warranty?: Warranty): Promise<boolean> {
  // Settled before the dialog opens, so saving again after a failure sends the same id and not a
  // fresh one.
  const id = warranty?.id ?? uuid()
  return hasSent({
    title: warranty ? '✏️ Edit warranty' : '＋ Add warranty',
    okText: warranty ? 'Save' : 'Add',
    fields: [
      {
        name: 'item',
        label: 'Covered item / work',
        required: true,
        value: warranty?.item,
        placeholder: 'e.g. Furnace install',
      },
      {
        name: 'customer',
        label: 'Customer',
        type: 'custpicker',
        owner: business,
        value: warranty?.customer_name,
        customer: warranty?.customer_id,
        written: (name) => whenWritten(warranty, name),
      },
      {
        name: 'job',
        label: 'Link job',
        type: 'select',
        offer: (select) => offerJobs(select, business, { none: '— No job —', ended: 'Closed jobs' }),
        value: warranty?.job_id,
      },
      { name: 'start', label: 'Coverage start', type: 'date', value: warranty?.start_date || today10() },
      { name: 'expiry', label: 'Coverage expires', type: 'date', value: warranty?.expiry_date },
      ...coverageFields('Parts & labour on the installed unit…', warranty),
    ],
    // Boxes left empty are stored as null, not as empty text. The customer is settled first:
    // without one, nothing is written.
    async save({ item, customer, job, start, expiry, coverage, terms }) {
      const whom = await customerMeant(business, customer, warranty ?? null)
      if (!whom) return NOBODY_MEANT
      const fields = {
        item: item.trim(),
        ...whom,
        job_id: job || null,
        start_date: start || null,
        expiry_date: expiry || null,
        coverage: coverage.trim() || null,
        terms: terms.trim() || null,
      }
      if (warranty) {
        // The ids asked back are how faultOf notices an update that reached no row.
        const write = (changes: Partial<Warranty>) => supa.from('warranties').update(changes).eq('id', id).select('id')
        return saveChanges(warranty, fields, write)
      }
      const { error } = await addWarranty({ ...fields, id, employer: business })
      return error && `Couldn't add: ${explain(error.message)}`
    },
  })
}

export function coverageFields(placeholder: string, warranty?: Warranty) {
  return [
    { name: 'coverage', label: "What's covered", type: 'textarea', value: warranty?.coverage, placeholder },
    { name: 'terms', label: 'Terms / exclusions', type: 'textarea', value: warranty?.terms },
  ]
}

type NewWarranty = Pick<Warranty, 'id' | 'employer' | 'item'> & Partial<Warranty>

/**
 * Status and creator stand after the spread, so they win over whatever the caller passes for them.
 */
export function addWarranty(warranty: NewWarranty) {
  return saveNew('warranties', { ...warranty, status: 'active', created_by: window.__auditActor || null })
}

export async function warrDelete({ id, item }: Warranty): Promise<boolean> {
  return hasSent({
    title: `Delete the warranty "${item}"? Linked callbacks stay but lose the warranty link.`,
    okText: 'Delete',
    danger: true,
    // A delete that matches no row brings no error from the database; the ids asked back let
    // faultOf report it.
    save: () => faultOf("Couldn't delete", supa.from('warranties').delete().eq('id', id).select('id')),
  })
}
