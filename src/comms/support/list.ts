import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'

export type Ticket = Database['public']['Tables']['messages']['Row']

const wired = new WeakSet<HTMLElement>()

/** Lists the threads that match; a press anywhere on a row opens its thread. The business's own list names no sender. */
export async function msgList(
  filter: Partial<Pick<Ticket, 'type' | 'client_id'>>,
  list: HTMLElement,
  open: (id: string) => unknown,
): Promise<void> {
  const { data, error } = await supa
    .from('messages')
    .select('*')
    .match(filter)
    .order('created_at', { ascending: false })
  const withSender = !filter.client_id
  const whole = (text: string) => html`<tr data-nohit><td colspan="${withSender ? 4 : 3}">${text}</td></tr>`
  if (error) draw(list, whole('These messages could not be loaded. Reload to try again.'))
  else draw(list, data.length ? html`${data.map((ticket) => row(ticket, withSender))}` : whole('No messages yet.'))
  if (wired.has(list)) return
  wired.add(list)
  list.addEventListener('click', ({ target }) => {
    const ticket = (target as Element).closest<HTMLElement>('[data-id]')
    if (ticket) open(ticket.dataset.id!)
  })
}

export function statusPill(status: string): Markup {
  return html`<span class="pill ${status === 'closed' ? 'paid' : 'unpaid'}">${status}</span>`
}

function row({ id, name, email, subject, status, created_at }: Ticket, withSender: boolean): Markup {
  return html`<tr data-id="${id}">
    ${withSender && html`<td><b>${name || email || '—'}</b>${email && html`<br><small class="muted">${email}</small>`}</td>`}
    <td><button type="button" class="btn-pay">${subject || '—'}</button></td>
    <td>${statusPill(status)}</td><td>${fmtDate(created_at)}</td></tr>`
}
