import { supa } from '../../core/client'

/** The invitation whose mailed link led here. */
export const invitation = new URLSearchParams(window.location.search).get('invite')

/** Whoever came by an invitation's link and has just signed in joins the business that it is from. */
export async function takeUpInvitation(): Promise<void> {
  // The database looks whether it is theirs. If this fails the link still works the next time.
  if (invitation) await supa.auth.updateUser({ data: { invitation } })
}
