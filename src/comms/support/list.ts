import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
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
    draw(tickets) {
      const none = html`<tr data-nohit><td colspan="${asOperator ? 4 : 3}">No messages yet.</td></tr>`
      draw($(list), tickets.length ? html`${tickets.map((ticket) => row(ticket, asOperator))}` : none)
    },
    blank: () => $(list)!.replaceChildren(),
    respond: { open: (ticket) => openThread(ticket, $(detail)!, asOperator, self.load) },
  })
  return self
}

function row({ id, name, email, subject, status, created_at }: Ticket, withSender: boolean): Markup {
  return html`<tr data-id="${id}" data-do="open">
    ${withSender && html`<td><b>${name || email || '—'}</b>${email && html`<br><small class="muted">${email}</small>`}</td>`}
    <td class="ac-title"><button type="button" class="btn-pay" data-do="open">${subject || '—'}</button></td>
    <td class="ac-third" data-label="Status">${statusPill(status)}</td>
    <td class="ac-lead date">${fmtDate(created_at)}</td></tr>`
}
