import { uuid } from '../core/device/ids'
import { html, type Markup } from '../core/html'
import { saveNew, takeBack } from '../core/save-new'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']

/** What became of an invitation, as far as it was opened. */
const ANSWERS: Record<string, [pill: string, advice: string]> = {
  declined: ['declined', 'They said no. The link in their mail still works.'],
  unable: ["can't join", 'Their login belongs elsewhere. Invite another address of theirs.'],
}

/**
 * Stores an invitation, to be mailed by the id that this answers. One that was sent before, and whose answer got lost, goes: whoever owns
 * an address that was a slip could join by it.
 */
export async function saveInvitation<Table extends 'staff_invites' | 'worker_invites'>(
  table: Table,
  invitation: Tables[Table]['Insert'],
) {
  const id = uuid()
  const error = await takeBack(table, invitation)
  return error ? { error, id } : saveNew(table, { ...invitation, id })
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
