/*
 * Lists the businesses on the platform and offers what may be done about one of them: open its
 * account, manage its crew, put it under contract, lock or unlock it. `startClients` notes whether
 * support is looking and then opens the table, whose cells and menu follow that note and the row's
 * role. Changes go through `changeAccount`, and its outcome goes back to the table as true or
 * false.
 */
import { logAdmin } from '../../business/audit'
import { openDialog } from '../../core/dialog'
import { html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { $ } from '../../core/page'
import { actionsButton, chooseAction } from '../../core/sheet'
import { lazyView } from '../../core/views'
import { changeAccount } from '../accounts'
import { door } from '../search/search'
import { manageClient, wireParts } from './manage'

interface Client {
  id: string
  name: string
  /** Whose owner runs the platform by now is no client whom others decide about. */
  role: string
  /** Whether the platform's people keep its books under a contract. */
  managed: boolean
  active: boolean
  crew: number
  invited: number
  working: number
}

/**
 * Set before the table is opened, because the contract cell and the row's menu read it.
 */
let isSupport = false

const clients = table<Client>({
  id: 'clients',
  ofRecord: true,
  body: 'clients-list',
  called: 'clients',
  source: stored('list_clients'),
  columns: [
    { head: 'Client', text: ({ name }) => name, cell: nameCell, as: 'ac-title', sort: 'name' },
    { head: 'Workers', text: ({ crew }) => crew, cell: crewCell },
    { head: 'Contract', text: ({ managed }) => (managed ? 'under contract' : ''), cell: contractCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Search clients — business, owner, email…',
  empty: 'No clients yet.',
  respond: {
    // The ticked box itself is handed on, since its state says what was chosen and may have to be
    // turned back.
    contract: (id, _all, control) => setContract(id, control as HTMLInputElement),
    actions: (id, { rows }) => offerMore(rows.find((client) => client.id === id)!),
  },
})

/** Every business, with the ways to look after it. */
export function startClients(asSupport: boolean): void {
  isSupport = asSupport
  $('clients-lock-note')!.hidden = isSupport
  wireParts()
  lazyView('clients-list', () => clients.open(''))
}

function nameCell({ name, active }: Client): Markup {
  return html`<b data-no-tr>${name}</b>${!active && html` <span class="pill overdue">locked</span>`}`
}

/**
 * The pills appear above zero: a crew of 5 with 2 invited and nobody working reads "5" and "2
 * invited".
 */
function crewCell({ crew, invited, working }: Client): Markup {
  return html`<span>${crew}${invited > 0 && html` <span class="pill unpaid">${invited} invited</span>`}${working > 0 && html` <span class="pill paid">${working} on clock</span>`}</span>`
}

/**
 * Support, and rows whose role isn't `client`, get plain text in place of the checkbox, so there
 * is nothing to tick.
 */
function contractCell({ managed, role }: Client): Markup {
  if (isSupport || role !== 'client') return managed ? html`<span class="pill paid">under contract</span>` : html`—`
  return html`<label class="tick"><input type="checkbox" data-do="contract"${managed && html` checked`}> <span>under contract</span></label>`
}

function actionsCell({ id, name }: Client): Markup {
  const hint = "Open this client's account — you'll see and control ONLY their info across every section"
  return html`<div class="acts">${door(id, 'Open & control →', hint)}
    ${actionsButton(name)}</div>`
}

/**
 * At most one of Lock and Unlock is offered, depending on `active`; neither appears for support or
 * for another role. Team & pay is there in every case.
 */
function offerMore(client: Client): Promise<unknown> {
  const { id, name, active, role } = client
  const mayLock = !isSupport && role === 'client'
  return chooseAction(name, [
    { label: '👥 Team & pay', run: () => manageClient(id, name) },
    mayLock && !active && { label: '🔓 Unlock', run: () => setActive(client, true) },
    mayLock && active && { label: '🔒 Lock', run: () => lock(client), danger: true, apart: true },
  ])
}

/**
 * The browser has flipped the box before this runs. If the change fails it is flipped back, so
 * that the row doesn't show a contract that wasn't stored.
 */
async function setContract(id: string, box: HTMLInputElement): Promise<boolean> {
  const isDone = await changeAccount(id, { managed: box.checked })
  if (!isDone) box.checked = !box.checked
  return isDone
}

/**
 * A dialog answered with null ends in false, and the account stays untouched.
 */
async function lock(client: Client): Promise<boolean> {
  const title = `Lock ${client.name}? They won't be able to log in until you unlock.`
  return (await openDialog({ title, okText: 'Continue', danger: true })) !== null && setActive(client, false)
}

async function setActive({ id, name }: Client, active: boolean): Promise<boolean> {
  const isDone = await changeAccount(id, { active })
  // Logged after the change has succeeded, and not awaited, so a slow log doesn't hold up the row.
  if (isDone) void logAdmin(active ? 'unlock' : 'lock', 'client', id, name)
  return isDone
}
