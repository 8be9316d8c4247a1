/*
 * Adds a card with the person's tickets and logged hours to the clock view. Tickets and standing
 * are read side by side, and the card stays hidden until both are there. Missing tickets take the
 * card away again, while missing hours only change its text.
 */
import { specialtyName } from '../../business/constants'
import { crewView } from '../../business/crew-views'
import { fmtHrs } from '../../business/hours'
import { paidHours, totalHours } from '../../business/pay'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { crew, type Ticket } from '../context'
import { readStanding } from './reading'
import { ticketState } from './ticket-state'

/** What somebody takes along from job to job: tickets and the hours behind them. Drawn once a page. */
export async function renderWallet(): Promise<void> {
  const view = $('view-clock')
  if (!view || $('wk-wallet')) return
  // The card goes into the page before anything is awaited, so a second call made meanwhile finds
  // it and stops.
  const card = Object.assign(document.createElement('section'), { id: 'wk-wallet', className: 'panel', hidden: true })
  view.append(card)
  const { cert_no, cert_expiry, trade } = crew.profile
  const reading = crewView<Ticket[]>('tickets').catch(() => null)
  const [tickets, { shifts }] = await Promise.all([reading, readStanding()])
  // The next refresh tries again.
  if (!tickets) return card.remove()
  // The certificate in the profile becomes a row of its own ahead of the others. It carries no
  // verification, so without a date it reads "on file".
  const own =
    (cert_no || cert_expiry) &&
    ticketRow(trade ? html`<span>${trade}</span> ticket` : 'Certification', { expiry_date: cert_expiry })
  const others = tickets.map((ticket) => ticketRow(specialtyName(ticket.type!), ticket))
  // Null passes through as "could not be loaded", whereas an empty list is added up like any
  // other.
  const hours = shifts && totalHours(paidHours(shifts, crew.lunchCfg))
  const none = html`<li>No tickets on file yet — ask your office to add your certifications.</li>`
  draw(
    card,
    html`<header><h2>My tickets &amp; hours</h2></header>
      <ul class="rows">${own || others.length ? [own, ...others] : none}</ul>
      <p>${hours === null ? '— hours could not be loaded' : html`<b>${fmtHrs(hours)} h</b> logged`}${trade && ` as ${trade}`}</p>
      <p class="muted">Your portable work record — it stays with you between jobs.</p>`,
  )
  card.hidden = false
}

function ticketRow(name: string | Markup, ticket: Partial<Ticket>): Markup {
  const [text, kind] = ticketState(ticket)
  const { expiry_date: expiry } = ticket
  return html`<li><div><b>${name}</b>${expiry && html`<small>expires ${fmtDate(expiry)}</small>`}</div><span class="pill ${kind}">${text}</span></li>`
}
