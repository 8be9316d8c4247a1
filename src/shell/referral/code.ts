/** A referral code as it is kept: capital letters and digits, as many as the longest code has. */
export function cleanCode(value: unknown): string {
  return String(value ?? '')
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 30)
}

/** The code that an address carries, under one of the three names that links use. */
export function codeInAddress(search: string): string {
  const query = new URLSearchParams(search)
  return cleanCode(query.get('ref') || query.get('aff') || query.get('partner'))
}

/** Homeowners' links are counted apart from those of partners and businesses. */
export function clickProcedure(code: string): string {
  return /^HM\d{6}$/.test(code) ? 'log_homeowner_link_open' : 'log_referral_click'
}

/** The domain that the public site and the application share, for a cookie that both can read; none when the page lies elsewhere. */
export function sharedDomain(host: string, site?: string): string {
  const domain = site && URL.canParse(site) ? new URL(site).hostname.replace(/^www\./, '') : ''
  return domain.includes('.') && (host === domain || host.endsWith(`.${domain}`)) ? domain : ''
}
