/*
 * Searches accounts, invoices and customers across all businesses while somebody types. A pause in
 * typing starts the request, a running number drops answers that have been overtaken, and the rest
 * becomes up to three lists. Hits link into the console of the business they belong to. Accounts
 * can also be suspended or enabled in place, after which the same search runs again to show the
 * new state.
 */
import { logAdmin } from '../../business/audit'
import { moneyIn } from '../../business/locale/countries'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { changeAccount } from '../accounts'

/**
 * The owner of an invoice or customer is the id of its business, which is what the link needs; for
 * an account it is the account's own id.
 */
interface Hits {
  accounts: {
    id: string
    full_name: string | null
    business: string | null
    role: string | null
    active: boolean
    /** Nobody suspends these. */
    runs_platform: boolean
  }[]
  invoices: {
    id: string
    number: string | null
    customer_name: string | null
    owner: string
    amount: number
    currency: string
    state: string
  }[]
  customers: { id: string; name: string; owner: string; email: string | null }[]
}

const HINT = 'Type at least 2 characters to search clients, invoices and customers…'
/** Somebody is still typing. */
const PAUSE = 300

/** Finds accounts, invoices and customers of every business, and leads into the business. */
export function startSearch(isSupport: boolean): void {
  const input = $<HTMLInputElement>('asearch-input')!
  const results = $('asearch-results')!
  let waiting = 0
  // Number of the latest search. A search keeps its own in turn and compares the two once the
  // answer is there.
  let asked = 0

  const search = async () => {
    const text = input.value.trim()
    // Counted before the length check, so that shortening the text overtakes a running search as
    // well: "abc" is turn 1, cutting it to "a" is turn 2, and the late answer to "abc" no longer
    // replaces the hint.
    const turn = ++asked
    if (text.length < 2) return draw(results, html`<p class="note">${HINT}</p>`)
    results.ariaBusy = 'true'
    // What was found before stays until there is something else.
    if (!results.querySelector('li')) draw(results, html`<p class="note">Searching…</p>`)
    const { data, error } = await supa.rpc('search_platform', { p_text: text, p_today: today10() })
    // Whoever types on waits for the answer to what stands there now.
    if (turn !== asked) return
    results.ariaBusy = null
    if (error) return draw(results, html`<p class="msg err">The search didn't work: ${explain(error.message)}</p>`)
    draw(results, found(data as unknown as Hits, text, isSupport))
  }

  input.addEventListener('input', () => {
    // Each keystroke starts the pause over. Typing at 0, 200 and 400 ms leads to one search, at
    // 700 ms.
    window.clearTimeout(waiting)
    waiting = window.setTimeout(search, PAUSE)
  })
  // Listens on the container because the rows and their buttons are replaced with each answer.
  results.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-active]')
    // Searches again only if the account was really changed; after a declined question or a
    // failure the list stays as it is.
    if (button) void busy(button, async () => (await setActive(button)) && search())
  })
  // Puts up the hint at the start, or searches at once if the field already holds a text.
  void search()
}

/**
 * A worker's account gets no link. The button to suspend or enable is left out for support staff
 * and for accounts that run the platform. Its data-active holds the state to be set, not the
 * present one: "false" on an active account.
 */
function found({ accounts, invoices, customers }: Hits, text: string, isSupport: boolean): Markup {
  if (!accounts.length && !invoices.length && !customers.length)
    return html`<p class="empty">No matches for "${text}".</p>`
  return html`${section(
    'Accounts',
    accounts.map(
      ({ id, full_name, business, role, active, runs_platform }) => html`<li>
      <div><b data-no-tr>${full_name || business || '—'}</b>${full_name && business && html` <small class="muted" data-no-tr>${business}</small>`}
        <span class="pill draft">${role || '—'}</span> <span class="pill ${active ? 'paid' : 'unpaid'}">${active ? 'active' : 'suspended'}</span></div>
      <div class="acts">${role !== 'worker' && door(id, 'Open full account ↗')}
        ${!isSupport && !runs_platform && html`<button type="button" class="mini ${active && 'danger'}" data-active="${!active}" data-id="${id}">${active ? 'Suspend' : 'Enable'}</button>`}</div></li>`,
    ),
  )}${section(
    'Invoices',
    invoices.map(
      ({ number, customer_name, owner, amount, currency, state }) => html`<li>
      <div><b>${number || '—'}</b> · <span data-no-tr>${customer_name}</span> · ${moneyIn(currency, amount)} <span class="pill ${state}">${state}</span></div>
      <div class="acts">${door(owner, 'Open account ↗')}</div></li>`,
    ),
  )}${section(
    'Customers',
    customers.map(
      ({ name, owner, email }) => html`<li>
      <div data-no-tr><b>${name}</b> ${email && html`<small class="muted">${email}</small>`}</div>
      <div class="acts">${door(owner, 'Open account ↗')}</div></li>`,
    ),
  )}`
}

/**
 * A kind without hits leaves out its heading too, so no title stands above an empty list.
 */
function section(title: string, rows: Markup[]): Markup {
  return html`${rows.length > 0 && html`<h2>${title}</h2><ul class="rows">${rows}</ul>`}`
}

/** Leads into the console of a business, to work there in its name. */
export function door(business: string, label: string, hint = ''): Markup {
  return html`<a class="mini" href="dashboard.html?as=${business}"${hint && html` title="${hint}"`}>${label}</a>`
}

/**
 * Resolves to true once the change is made, which is the caller's sign to search again.
 */
async function setActive({ dataset }: HTMLElement): Promise<boolean> {
  // Attributes are text, and "false" would be truthy, hence the comparison.
  const active = dataset.active === 'true'
  const id = dataset.id!
  const question = {
    title: 'Suspend this account?',
    note: "They won't be able to log in until you re-enable them.",
    okText: 'Continue',
    danger: true,
  }
  // Only suspending asks first; enabling goes ahead directly.
  if (!active && !(await openDialog(question))) return false
  if (!(await changeAccount(id, { active }))) return false
  // Comes after the change, so that a declined or failed one leaves no entry, and isn't waited
  // for.
  void logAdmin(active ? 'enable_client' : 'suspend_client', 'account', id)
  return true
}
