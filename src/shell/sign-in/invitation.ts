/** The invitation whose mailed link led here. */
export const invitation = new URLSearchParams(window.location.search).get('invite')
