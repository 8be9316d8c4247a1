import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import type { View } from '../../core/view'
import type { Ack } from './papers'
import { standingOf, unsignedOf } from './standing'

interface Row {
  id: string
  title: string
  line: string | Markup
  acks: Ack[]
  signers: string[] | null | undefined
  submitted: boolean
  nameOf: (worker: string) => string
  words: { read: string; new: string; missing: string; open: string }
  /** Whether those who haven't signed are still named once the paper is with the office. */
  naming: 'always' | 'before'
}

/** A paper in the crew's list: how it stands, for its lead also who is missing, and the way to open it. */
export function paperRow({ id, title, line, acks, signers, submitted, nameOf, words, naming }: Row): Markup {
  const missing = signers ? unsignedOf(signers, acks) : []
  const named = missing.length > 0 && (naming === 'always' || !submitted)
  return html`<tr data-id="${id}">
    <td class="ac-title"><b>${pictured(title)}</b>${line && html`<small>${line}</small>`}</td>
    <td class="ac-lead"><div>${stateOf()}${named && html`<small>${words.missing}: ${missing.map(nameOf).join(' · ')}</small>`}</div></td>
    <td class="ac-lead"><div class="acts"><button type="button" class="mini" data-do="open" aria-label="${words.open}: ${title}">${words.open}</button></div></td>
  </tr>`

  function stateOf(): Markup {
    if (signers) {
      if (submitted) return html`<span class="pill paid"><span class="pic">✓ </span>Submitted</span>`
      const signed = signers.length - missing.length
      return html`<span class="pill ${missing.length ? 'unpaid' : 'paid'}">${signed}/${signers.length} signed</span>`
    }
    const standing = standingOf(acks, WF.worker!.user.id)
    if (standing === 'signed') return html`<span class="pill paid"><span class="pic">✓ </span>Signed</span>`
    return standing === 'read'
      ? html`<span class="pill unpaid">${words.read}</span>`
      : html`<span class="pill overdue"><span class="pic">● </span>${words.new}</span>`
  }
}

/** What is known of a record, in one line. */
export function dotted(facts: (string | null | undefined | false | '')[]): Markup {
  return html`${facts.filter(Boolean).map((fact, at) => html`${at > 0 && ' · '}${pictured(fact as string)}`)}`
}

/** How a paper stands with the office. Older ones may say nothing. */
export function statePill(status: string | null): Markup {
  if (status === 'submitted') return html`<span class="pill paid"><span class="pic">✓ </span>submitted</span>`
  return html`${status === 'pending' && html`<span class="pill unpaid">collecting signatures</span>`}`
}

/** Reads a list again when something may have been signed elsewhere: at the clock-in, on another phone, or sent at last. */
export function followSignatures(list: View<unknown>): void {
  const load = () => void list.load()
  $('paper-modal')!.addEventListener('close', load)
  window.addEventListener('wrenfold:synced', load)
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && load())
}
