import { html, type Markup } from '../core/html'

/** What became of an invitation, as far as it was opened. */
const ANSWERS: Record<string, [pill: string, advice: string]> = {
  declined: ['declined', 'They said no. The link in their mail still works.'],
  unable: ["can't join", 'Their login belongs elsewhere. Invite another address of theirs.'],
}

/** How an invitation stands, for the lists of those who sent it. */
export function invitationPill(answer: string | null | undefined): Markup {
  return html`<span class="pill unpaid">${ANSWERS[answer ?? '']?.[0] ?? 'invited'}</span>`
}

/** What to do about it, if anything. */
export function invitationAdvice(answer: string | null | undefined): Markup | undefined {
  const advice = ANSWERS[answer ?? '']?.[1]
  return advice === undefined ? undefined : html`<small>${advice}</small>`
}
