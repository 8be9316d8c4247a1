/** A stored address if a browser may follow it from a link: of the web, never a script or a file. */
export function webAddress(stored: string | null | undefined): string | null {
  const address = stored?.trim() ?? ''
  return /^https?:\/\//i.test(address) && URL.canParse(address) ? address : null
}

/** What a tap on a phone number dials. Somebody has to ask for an extension. */
export function callAddress(phone: string): string {
  return `tel:${phone.replace(/(?<=\d)[^\da-z#]*[a-z#].*$/is, '').replace(/[^\d+]/g, '')}`
}
