export interface Package {
  label: string
  /** The industries that can be chosen, in the order in which they are offered. */
  packs: string[]
  /** The industry of a business that hasn't chosen. */
  def: string
}

/** The editions in which the one system is offered. They limit what can be chosen, not what a business may run. */
export const PACKAGES: Record<string, Package> = {
  trade: {
    label: 'All field-service verticals',
    packs: ['gc', 'trade', 'cleaning', 'landscaping', 'homecare', 'security'],
    def: 'trade',
  },
  services: {
    label: 'Field Services — Cleaning · Landscaping · Home Care',
    packs: ['cleaning', 'landscaping', 'homecare', 'security'],
    def: 'cleaning',
  },
}

interface Visit {
  /** Named by the address. */
  asked: string | null
  /** Named by an earlier page of the tab. */
  kept: string | null
  host: string
  hosts?: string
}

export function packageFor({ asked, kept, host, hosts = '' }: Visit): string {
  const entries = hosts.split(',').map((entry) => entry.split('=').map((part) => part.trim()))
  const ofHost = entries.find(([name]) => name?.toLowerCase() === host.toLowerCase())?.[1]
  return [asked, kept, ofHost].find((name) => name != null && Object.hasOwn(PACKAGES, name)) ?? 'trade'
}
