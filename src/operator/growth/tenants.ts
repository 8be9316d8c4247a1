/*
 * Lists the tenants with whether each counts as arms-length, and lets the owner change that by
 * hand. The growth view supplies the rows through `tenants.show` and answers the buttons with
 * `tenantActions`, whose keys are the `data-do` names that `toggle` draws. Both actions end in
 * `setExcluded`, which gives null on success and otherwise a text to show.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'

export interface Tenant {
  client_id: string
  business: string | null
  email: string | null
  signed_up: string
  /** Whether it counts as a customer like any other. */
  arms_length: boolean
  /**
   * More than a text for people: `toggle` reads its beginning to tell an exclusion made by hand
   * from a rule.
   */
  why: string
}

/**
 * `id` and `state` are added by the caller; `state` is "true" or "false", and the chips compare
 * with exactly these words.
 */
export const tenants = heldTable<Tenant & { id: string; state: string }>({
  body: 'growth-tenants',
  called: 'tenants',
  columns: [
    { head: 'Tenant', text: ({ business }) => business, cell: named, as: 'ac-title', sort: 'business' },
    { head: 'Signed up', text: ({ signed_up }) => fmtDate(signed_up), as: 'date', sort: 'signed_up' },
    { head: 'Counted as', text: ({ arms_length }) => counted(arms_length), cell: standing },
    { head: 'Why', text: ({ why }) => why, cell: ({ why }) => html`<span class="muted">${why}</span>` },
    { head: '', cell: toggle, as: 'ac-third' },
  ],
  search: 'Search tenants — business, email…',
  chips: [
    { name: 'in', label: 'Arms-length', states: ['true'] },
    { name: 'out', label: 'Not counted', states: ['false'] },
  ],
  empty: 'No client tenants.',
  begins: { most: 10, more: (all) => `Show all ${all} tenants` },
})

const counted = (isCounted: boolean) => (isCounted ? 'arms-length' : 'not counted')

function named({ business, email }: Tenant): Markup {
  return html`<b data-no-tr>${business || '—'}</b>${email && html`<small data-no-tr>${email}</small>`}`
}

/**
 * Matches anywhere and in any case, so "Latest Roofing" is caught by its "test" as well. It is
 * therefore good for a hint but not for a decision.
 */
const HOUSE = /wrenfold|\+|test|demo|sample|example\.com/i

function standing({ arms_length, business, email }: Tenant): Markup {
  // Just tenants that still count are tested, since the hint suggests excluding them. Missing
  // fields become empty text, which keeps the word "null" out of the test.
  const likely = arms_length && HOUSE.test(`${email ?? ''} ${business ?? ''}`)
  return html`<span class="pill ${arms_length ? 'paid' : 'draft'}">${counted(arms_length)}</span>${
    likely &&
    html` <span class="pill overdue" title="Looks like a house or test account — exclude it if so">likely test</span>`
  }`
}

/** What a rule leaves out, nobody can include by hand. */
function toggle({ arms_length, why }: Tenant): Markup {
  if (arms_length) return html`<button type="button" class="mini" data-do="exclude">Exclude</button>`
  // The prefix must match to the letter, colon included; with other reasons the cell stays empty.
  return html`${why.startsWith('excluded:') && html`<button type="button" class="mini" data-do="include">Include</button>`}`
}

export const tenantActions = {
  exclude: async (id: string): Promise<boolean> => {
    // The dialog saves through `setExcluded`, whose result is null or the text of the failure. A
    // null from the dialog itself means that nothing was entered, and the action then reports
    // false.
    const entered = await openDialog({
      title: 'Exclude from arms-length metrics',
      note: 'This tenant will still count in the all-tenant columns.',
      fields: [
        { name: 'why', label: 'Why is this not an arms-length customer?', value: 'test tenant', required: true },
      ],
      okText: 'Exclude',
      save: ({ why }) => setExcluded(id, why),
    })
    return entered !== null
  },
  include: async (id: string, _all: unknown, button: HTMLElement): Promise<boolean> => {
    // There is no dialog here to show a failure, so its text replaces the label of the button.
    const fault = await setExcluded(id, null)
    if (fault) button.textContent = fault
    return !fault
  },
}

async function setExcluded(id: string, reason: string | null): Promise<string | null> {
  // A null reason stands for including again: `p_excluded` is then false. Any text, even an empty
  // one, excludes.
  const asked = { p_client: id, p_excluded: reason !== null, p_reason: reason }
  const { error } = await supa.rpc('admin_set_growth_exclusion', asked)
  return error && `Failed: ${explain(error.message)}`
}
