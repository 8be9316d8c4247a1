const asked = new URLSearchParams(window.location.search)

/** The invitation whose mailed link led here. */
export const invitation = asked.get('invite')

/** What the account is told of it. The mail's link proves that the address is the person's own. */
export const invited = { invitation, proof: asked.get('proof') }
