import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Held, heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { type View, view } from '../../core/view'
import { openThread, statusPill, type Ticket } from './thread'

interface Place {
  /** The view that holds the list and the thread beside it. */
  view: string
  list: string
  detail: string
}

/** What a thread says is read once it is opened: a few long ones would be too much for one answer. */
type Head = Omit<Ticket, 'body' | 'type'>

interface Listed extends Head {
  /** The business that we wrote to, where we began. */
  to?: string | null
}

/**
 * A list of threads, each of which opens by a press anywhere on its row. A business sees its own requests; the people who run
 * the platform see who wrote.
 */
export function threads(
  type: 'support' | 'contact',
  { view: id, list, detail }: Place,
  asOperator: boolean,
): View<Listed[]> {
  let table: Held<Listed>
  const self: View<Listed[]> = view({
    id,
    ofRecord: true,
    unread: 'These messages could not be loaded.',
    async read(business) {
      const filter = asOperator ? { type } : { type, client_id: business }
      const tickets = await pageAll<Head>((from, to) =>
        supa
          .from('messages')
          .select('id, client_id, from_admin, name, email, subject, status, created_at')
          .match(filter)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      )
      return asOperator ? withAddressees(tickets) : tickets
    },
    draw: (tickets) => table.show(tickets),
    blank: () => $(list)!.replaceChildren(),
    wire() {
      table = heldTable<Listed>({
        body: list,
        called: 'messages',
        exported: false,
        columns: [
          { head: type === 'contact' ? 'From' : 'Client', cell: senderCell, as: 'ac-lead', only: () => asOperator },
          { head: 'Subject', cell: subjectCell, as: 'ac-title', sort: 'subject' },
          { head: 'Status', cell: ({ status }) => statusPill(status) },
          {
            head: type === 'contact' ? 'Received' : 'Opened',
            text: ({ created_at }) => fmtDate(created_at),
            as: 'ac-lead date',
            sort: 'created_at',
          },
        ],
        search: 'Search…',
        empty: 'No messages yet.',
      })
      // A press anywhere on a row opens it.
      $(list)!.addEventListener('click', ({ target }) => {
        if (!(target as Element).closest('[data-do]')) {
          ;(target as Element).closest('[data-id]')?.querySelector<HTMLElement>('[data-do]')?.click()
        }
      })
    },
    respond: {
      async open(ticket) {
        const panel = $(detail)!
        panel.dataset.thread = ticket
        await openThread(ticket, panel, asOperator, self.load)
        // It stands below a list that may be long.
        if (panel.dataset.thread === ticket) panel.scrollIntoView({ block: 'start' })
      },
    },
  })
  return self
}

async function withAddressees(tickets: Head[]): Promise<Listed[]> {
  const ours = tickets.filter(({ from_admin }) => from_admin)
  const clients = ours.map(({ client_id }) => client_id)
  const found = await people.byId(clients, ['full_name', 'business']).catch(() => [])
  const names = new Map(found.map(({ id, business, full_name }) => [id, business || full_name]))
  return tickets.map((ticket) => (ticket.from_admin ? { ...ticket, to: names.get(ticket.client_id!) } : ticket))
}

function senderCell({ name, email, to }: Listed): Markup {
  const more = to ? `to ${to}` : email
  return html`<b data-no-tr>${name || email || '—'}</b>${more && html`<br><small class="muted">${more}</small>`}`
}

function subjectCell({ subject }: Head): Markup {
  return html`<button type="button" class="btn-pay" data-do="open" data-no-tr>${subject || '—'}</button>`
}
