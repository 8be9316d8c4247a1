export type Console = 'boss' | 'admin' | 'worker' | 'affiliateagent' | 'agency' | 'affiliate' | 'dashboard'

export interface Visitor {
  role?: string | null
  isAgency?: boolean | null
  /** The console that a super-admin used last on this device. */
  lastConsole?: string | null
  /** The standing in the partner programme, which only matters to those without a console of their role. */
  standing?: { is_affiliate?: boolean; is_affiliate_agent?: boolean } | null
}

/** The one console that fits a signed-in person. */
export function consoleFor({ role, isAgency, lastConsole, standing }: Visitor): Console {
  if (role === 'super_admin') return lastConsole === 'boss' ? 'boss' : 'admin'
  if (role === 'admin' || role === 'worker_admin') return 'admin'
  if (role === 'worker') return 'worker'
  if (isAgency) return standing?.is_affiliate_agent ? 'affiliateagent' : 'agency'
  return standing?.is_affiliate ? 'affiliate' : 'dashboard'
}

export function standingMatters(role?: string | null): boolean {
  return !['super_admin', 'admin', 'worker_admin', 'worker'].includes(role ?? '')
}

/**
 * Where somebody goes on to who had to sign in first. `address`: the page that sent them here. Somebody else may have signed in since;
 * but agents and partners, who have another console, may have a business, too. `view`: what a link to the sign-in page named. Only the
 * console of a business has it.
 */
export function goesOnTo(home: Console, address?: string | null, view?: string | null): string {
  const runsPlatform = home === 'admin' || home === 'boss'
  const others = runsPlatform ? /^(admin|boss|dashboard)\.html/ : home === 'worker' ? null : /^dashboard\.html[?#]/
  if (address && (address.startsWith(`${home}.html`) || others?.test(address))) return address
  return `${view && !runsPlatform && home !== 'worker' ? 'dashboard' : home}.html`
}
