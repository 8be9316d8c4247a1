import { supa } from '../../core/client'
import { tab } from '../../core/memory'

/** In this tab's memory, which lasts while somebody is away on Google's page. */
const CAME_BY = 'wf_invitation'

const linked = new URLSearchParams(window.location.search).get('invite')
if (linked) tab.keep(CAME_BY, linked)

/** The invitation whose mailed link led here. */
export function invitation(): string | null {
  return tab.recall(CAME_BY)
}

/** Whoever came by an invitation's link and has just signed in joins the business that it is from. */
export async function takeUpInvitation(): Promise<void> {
  if (!invitation()) return
  // The database looks whether it is theirs. If this fails the link still works the next time.
  const { error } = await supa.auth.updateUser({ data: { invitation: invitation() } })
  if (!error) tab.forget(CAME_BY)
}
