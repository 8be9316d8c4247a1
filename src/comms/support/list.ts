import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Held, heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { type View, view } from '../../core/view'
import { openThread, statusPill, type Ticket } from './thread'

interface Place {
  /** The view that holds the list and the thread beside it. */
  view: string
  list: string
  detail: string
}

/**
 * A list of threads, each of which opens by a press anywhere on its row. A business sees its own requests; the people who run
 * the platform see who wrote.
 */
export function threads(
  type: 'support' | 'contact',
  { view: id, list, detail }: Place,
  asOperator: boolean,
): View<Ticket[]> {
  let table: Held<Ticket>
  const self: View<Ticket[]> = view({
    id,
    ofRecord: true,
    unread: 'These messages could not be loaded.',
    async read(business) {
      const filter = asOperator ? { type } : { type, client_id: business }
      const { data } = await supa
        .from('messages')
        .select('*')
        .match(filter)
        .order('created_at', { ascending: false })
        .throwOnError()
      return data
    },
    draw: (tickets) => table.show(tickets),
    blank: () => $(list)!.replaceChildren(),
    wire() {
      table = heldTable<Ticket>({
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
    respond: { open: (ticket) => openThread(ticket, $(detail)!, asOperator, self.load) },
  })
  return self
}

function senderCell({ name, email }: Ticket): Markup {
  return html`<b>${name || email || '—'}</b>${email && html`<br><small class="muted">${email}</small>`}`
}

function subjectCell({ subject }: Ticket): Markup {
  return html`<button type="button" class="btn-pay" data-do="open">${subject || '—'}</button>`
}
