/*
 * Reads the callbacks of a business, lists them and runs the dialogs that log, edit, resolve and
 * delete them. The page that owns the list reads callbacks and the records around them together
 * and passes both to drawing, so a card finds its warranty, job and crew without asking the
 * backend. The dialogs hand hasSent a save step, which writes to Supabase and returns a message
 * when that failed, or nothing when it went through. The promise they return tells the caller
 * whether something was sent.
 */
import { whenWritten } from '../../business/customers/customers'
import { NOBODY_MEANT } from '../../business/customers/whom'
import { offerJobs } from '../../business/jobs/choices'
import { offerCrew } from '../../business/people/choices'
import { nameAmong, type Person } from '../../business/people/people'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { fmtDate, today10 } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import { actionsButton } from '../../core/sheet'
import { chosenChip, keeping } from '../choices'
import { faultOf, saveChanges } from '../written'
import { type Callback, callbackPill, isOpen, overdueDays } from './callback'
import { card, fact } from './card'
import { customerMeant } from './customer'
import type { Warranty } from './warranty'

/** What a callback can be about, and who can see to it. */
export interface Around {
  people: Person[]
  /** What jobs are called, by id. */
  jobs: Map<string, string>
  warranties: Warranty[]
}

/** The callbacks of a business, those reported last first. */
export function readCallbacks(business: string): Promise<Callback[]> {
  // Many callbacks can share a day, so the id settles their order. Without it two pages could sort
  // the same day differently, and a callback on the border would come twice or not at all.
  return pageAll((from, to) =>
    supa
      .from('callbacks')
      .select('*')
      .eq('employer', business)
      .order('reported_on', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

export function drawCallbacks(callbacks: Callback[], around: Around): void {
  // No chosen value shows everything. open_active stands for whatever isOpen accepts, which is
  // more than one status; other values are compared with the status itself.
  const filter = chosenChip('cb-chips')
  const shown = callbacks.filter(
    (callback) => !filter || (filter === 'open_active' ? isOpen(callback) : callback.status === filter),
  )
  draw(
    $('cb-list'),
    html`${shown.length ? shown.map((callback) => callbackCard(callback, around)) : nothing(callbacks.length > 0)}`,
  )
}

/**
 * Tells an empty filter from an empty business: with 3 callbacks of which none is resolved, the
 * Resolved chip gets the short line, and with no callbacks at all the hint on how to begin
 * appears.
 */
function nothing(filtered: boolean): Markup {
  if (filtered) return html`<li class="none">No callbacks in this filter.</li>`
  return html`<li class="none"><span>No callbacks logged. When a customer reports an issue, log it here — link it to a warranty, assign a crew, and mark whether it's covered or billable. Hit <b>${pictured('＋ Log callback')}</b>.</span></li>`
}

function callbackCard(callback: Callback, { people, jobs, warranties }: Around): Markup {
  const { id, title, customer_name, job_id, description, reported_on, assigned_to, resolution, resolved_on } = callback
  const { billable, invoice_id } = callback
  const warranty = warranties.find((one) => one.id === callback.warranty_id)
  const late = overdueDays(callback)
  // Billing is offered once: an invoice_id takes the button away. Rights take it away only where
  // canMoney is exactly false, so the button shows where no rights are set.
  const canBill = billable && !invoice_id && WF.perm?.canMoney !== false
  return card(
    { id, title, kind: 'Callback', pill: callbackPill(callback) },
    [
      fact('user', theirs(customer_name)),
      warranty
        ? fact('shield', `Under warranty: ${warranty.item || '—'}`)
        : html`<span class="pill unpaid">Not under warranty</span>`,
      fact('doc', theirs(jobs.get(job_id ?? ''))),
      fact('edit', theirs(description)),
      fact(
        'calendar',
        html`Reported ${reported_on && fmtDate(reported_on)}${late > 0 && html` · <b class="late">${late}d open</b>`}`,
      ),
      fact('user', assigned_to && theirs(nameAmong(people, assigned_to, 'Crew') ?? 'Crew')),
      html`<span class="${billable ? 'pill unpaid' : 'pill paid'}">${billable ? 'Billable' : 'Covered — no charge'}</span>
        ${invoice_id && html`<span class="pill sent">Invoiced</span>`}`,
      fact('check', resolution && theirs(`${resolution}${resolved_on ? ` (${fmtDate(resolved_on)})` : ''}`)),
    ],
    html`${isOpen(callback) && html`<button type="button" class="mini" data-do="resolve"><i data-ic=check></i>Resolve</button>`}
      ${canBill && html`<button type="button" class="mini" data-do="bill"><i data-ic=money></i>Bill it</button>`}
      ${actionsButton(title || 'Callback', 'callback-actions')}`,
  )
}

/** Logs a callback, perhaps as a claim under a warranty, or changes it. */
export async function cbForm(
  business: string,
  { warranties }: Around,
  { callback, claimed }: { callback?: Callback; claimed?: Warranty } = {},
): Promise<boolean> {
  // Fixed when the form opens, not when it is saved, so a second try after a failed one names the
  // same callback instead of making up another.
  const id = callback?.id ?? uuid()
  // A warranty claimed from its card goes before the one that the callback is linked to. It is
  // undefined for a callback without a warranty, and for one whose warranty isn't in the list.
  const warranty = claimed ?? warranties.find((one) => one.id === callback?.warranty_id)
  // Taken from the callback itself, so the id is still known where the warranty wasn't found.
  // keeping gets it together with the options, so that saving an edit needn't lose the link.
  const claims = callback?.warranty_id ?? claimed?.id
  const job = callback?.job_id || warranty?.job_id
  // The record that the customer's name comes from, for written and customerMeant. A callback's
  // day of reporting counts as its time of writing; a claim goes by its warranty, and a plain new
  // callback has no such record.
  const named = callback ? { ...callback, created_at: callback.reported_on } : warranty
  const written = (name: string) => whenWritten(named, name)
  return hasSent({
    title: callback ? '✏️ Edit callback' : '🔧 Log callback',
    okText: callback ? 'Save' : 'Log it',
    fields: [
      {
        name: 'title',
        label: 'Issue',
        required: true,
        value: callback?.title,
        placeholder: 'e.g. Furnace short-cycling',
      },
      {
        name: 'customer',
        label: 'Customer',
        type: 'custpicker',
        owner: business,
        value: (callback ?? warranty)?.customer_name,
        customer: (callback ?? warranty)?.customer_id,
        written,
      },
      {
        name: 'warranty',
        label: 'Under warranty',
        type: 'select',
        options: keeping(claims, [
          { value: '', label: '— Not under warranty —' },
          ...warranties.map(({ id: value, item, customer_name }) => ({
            value,
            label: [item || 'Warranty', customer_name].filter(Boolean).join(' · '),
          })),
        ]),
        value: claims,
      },
      {
        name: 'job',
        label: 'Link job',
        type: 'select',
        offer: (select) => offerJobs(select, business, { none: '— No job —', ended: 'Closed jobs' }),
        value: job,
      },
      {
        name: 'worker',
        label: 'Assign crew',
        type: 'select',
        offer: (select) => offerCrew(select, business),
        value: callback?.assigned_to,
      },
      {
        name: 'charge',
        label: 'Charge',
        type: 'select',
        options: [
          { value: 'covered', label: 'Covered under warranty — no charge' },
          { value: 'billable', label: 'Billable to customer' },
        ],
        value: callback?.billable ? 'billable' : 'covered',
      },
      { name: 'description', label: 'Details', type: 'textarea', value: callback?.description },
    ],
    async save(values) {
      // Comes first, since the office may be asked here whom it means. No answer gives undefined,
      // and returning NOBODY_MEANT keeps the form open with the callback unwritten.
      const whom = await customerMeant(business, values.customer, named ?? null)
      if (!whom) return NOBODY_MEANT
      // An empty choice or text becomes null for the database. For a known customer whom holds
      // customer_id alone, so the name typed isn't written with it; otherwise it brings the name
      // along. Status and reported_on are left out, so an edit can neither reopen nor redate a
      // callback.
      const fields = {
        title: values.title.trim(),
        ...whom,
        warranty_id: values.warranty || null,
        job_id: values.job || null,
        assigned_to: values.worker || null,
        billable: values.charge === 'billable',
        description: values.description.trim() || null,
      }
      if (callback) {
        // Asks for the id of the changed row, because an update that matches no row is no error to
        // Supabase and shows just as an empty answer.
        const write = (changes: Partial<Callback>) => supa.from('callbacks').update(changes).eq('id', id).select('id')
        return saveChanges(callback, fields, write)
      }
      // The form doesn't ask for status and day: a new callback is open and counts as reported
      // today. Both matter at once, for the filter and for the days it has been open.
      const { error } = await saveNew('callbacks', {
        ...fields,
        id,
        employer: business,
        status: 'open',
        reported_on: today10(),
        created_by: window.__auditActor || null,
      })
      if (error) return `Couldn't log: ${explain(error.message)}`
      // It may have been logged from among the warranties.
      $('cb-tab')!.click()
    },
  })
}

/**
 * Ends a callback with an outcome. `was` is the status read before the dialog opened, and the
 * update applies just while the row still has it. Opened at in_progress and then marked resolved
 * by the crew, the callback no longer matches, so nothing is written and faultOf gets an empty
 * answer.
 */
export async function cbResolve({ id, title, status: was, resolution }: Callback): Promise<boolean> {
  return hasSent({
    title: '✅ Resolve callback',
    note: title,
    okText: 'Mark resolved',
    fields: [
      {
        name: 'status',
        label: 'Outcome',
        type: 'select',
        options: [
          { value: 'resolved', label: 'Resolved' },
          { value: 'closed', label: 'Closed (no action needed)' },
        ],
      },
      {
        name: 'resolution',
        label: 'What was done',
        type: 'textarea',
        value: resolution,
        placeholder: 'Replaced the flame sensor, tested 3 cycles OK',
      },
      { name: 'date', label: 'Date', type: 'date', value: today10() },
    ],
    save({ status, resolution: done, date }) {
      // An emptied date falls back to today, so resolved_on is set for both outcomes, also for a
      // callback closed without any work.
      const fields = { status, resolution: done.trim() || null, resolved_on: date || today10() }
      // What the crew wrote when it fixed it meanwhile stays.
      const write = supa.from('callbacks').update(fields).eq('id', id).eq('status', was).select('id')
      return faultOf("Couldn't update", write)
    },
  })
}

export async function cbDelete({ id, title, customer_name }: Callback): Promise<boolean> {
  return hasSent({
    title: 'Delete this callback?',
    note: `${[title, customer_name].filter(Boolean).join(' · ')}\nThis can't be undone.`,
    okText: 'Delete',
    danger: true,
    // Wants the deleted id back, as the updates do: a callback that somebody else deleted first
    // gives no error, just an empty list.
    save: () => faultOf("Couldn't delete", supa.from('callbacks').delete().eq('id', id).select('id')),
  })
}
