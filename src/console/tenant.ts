/** What is known of a signed-in person when the console opens. */
export interface Visitor {
  id: string
  role?: string | null
  employer?: string | null
  staff_role?: string | null
  active?: boolean | null
  /** What their own business is called, once they have one. */
  business?: string | null | undefined
  /** The person's place in an agent's firm. */
  firmRole?: string | null
  /** The business that the page's address asks for. */
  asked?: string | null
  /** The businesses that the person keeps as an agent or in an agent's firm. */
  clients?: string[]
  /** The further businesses that the person owns. */
  owned?: string[]
  /** Whether the person decides about settings, people and agreements there, which not everybody in an agent's firm does. */
  manages?: boolean
}

export interface Permissions {
  tier: 'owner' | 'admin' | 'bookkeeper' | 'member'
  canMoney: boolean
  /** Approves time and hires. */
  canPayroll: boolean
  canManageUsers: boolean
}

export interface Place {
  page: 'dashboard'
  /** The business that the console shows, known by its owner's id. */
  business: string
  /** As what the person is there. Agents are agents in their own business, too: they can change over to a client. */
  as: 'owner' | 'staff' | 'agent' | 'operator'
  perm: Permissions
}

export const OPERATORS = ['admin', 'super_admin', 'worker_admin']

const EVERYTHING: Permissions = { tier: 'owner', canMoney: true, canPayroll: true, canManageUsers: true }
/** Of an agent's firm, in a client's books. */
const KEEPS_BOOKS: Permissions = { tier: 'bookkeeper', canMoney: true, canPayroll: false, canManageUsers: false }

/** Which page a person gets, and in the business console which business with which rights. */
export function placeOf(visitor: Visitor): Place | { page: 'suspended' | 'worker' | 'admin' | 'agency' } {
  const { id, role, asked, clients = [], owned = [] } = visitor
  if (visitor.active === false && role !== 'admin' && role !== 'super_admin') return { page: 'suspended' }
  const client = pick(asked, clients)
  if (role === 'worker' && !client) return { page: 'worker' }
  if (OPERATORS.includes(role ?? '')) {
    // Some have a business of their own, too.
    const own = pick(asked, [id, ...owned])
    if (own) return inCharge(own, 'owner')
    return asked ? inCharge(asked, 'operator') : { page: 'admin' }
  }
  // Whoever works for a business as well is there until they ask for a client.
  if (client || (clients[0] && role !== 'staff')) {
    const place = inCharge(client ?? pick(asked, [id, ...owned]) ?? clients[0]!, 'agent')
    return visitor.manages === false ? { ...place, perm: KEEPS_BOOKS } : place
  }
  // Whoever only works for a firm, which has given them no client yet, has no business of their own to set up.
  if (role !== 'staff' && visitor.firmRole && !visitor.business && asked?.toLowerCase() !== id)
    return { page: 'agency' }
  if (role !== 'staff') return inCharge(pick(asked, owned) ?? id, 'owner')
  const tier = visitor.staff_role === 'admin' || visitor.staff_role === 'bookkeeper' ? visitor.staff_role : 'member'
  return {
    page: 'dashboard',
    business: visitor.employer ?? id,
    as: 'staff',
    perm: { tier, canMoney: tier !== 'member', canPayroll: tier !== 'member', canManageUsers: false },
  }
}

function inCharge(business: string, as: Place['as']): Place {
  return { page: 'dashboard', business, as, perm: EVERYTHING }
}

function pick(asked: string | null | undefined, acceptable: string[]): string | undefined {
  return acceptable.find((business) => business === asked?.toLowerCase())
}
