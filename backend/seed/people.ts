/*
 * Creates the people of the demo and their sign-ins. `people` writes profiles for those who can
 * sign in, for crew members who can't, and for the owner's second business, and then adds user
 * accounts for the first group alone. `details` enriches a profile with employment data from
 * `TEAM` when the person works at the firm. Profile and account belong together through the same
 * `idOf(name)`.
 */
import { hashPassword } from '../auth/passwords'
import type { Connection } from '../database'
import { insert, table } from './insert'
import { crewWithoutLogin, type Demo, day, firm, firstOfMonth, idOf, logins, nameOf, secondFirm } from './world'

/**
 * Logins not listed here get no `staff_role`.
 */
const TIERS: { [name in Demo]?: string } = { office: 'admin', bookkeeper: 'bookkeeper' }

const BUSINESSES: { [name in Demo]?: string } = {
  owner: 'Bow & Elbow Plumbing and Heating',
  agent: 'Calder Bookkeeping',
  other: 'Sorensen Lawn & Snow',
}

/** The eight people of the firm; `since` counts the months that they have been there. */
export const TEAM = table(`
  person     | job_title                 | trade              | level      | pay_rate | bill_rate | since | phone          | address                      | emergency_name    | emergency_phone | certifications
  owner      | Owner, master plumber     | Plumber            | Master     |          |           | 142   | (403) 555-0101 | 218 12 Street NW, Calgary    | Lars Holt         | (403) 555-0191  | Master Plumber, Gas A
  office     | Office manager            |                    |            |          |           | 5     | (403) 555-0102 | 1502 Remington Road NE       | Dev Nair          | (587) 555-0192  | First Aid & CPR
  bookkeeper | Bookkeeper, Tuesdays      |                    |            | 48       |           | 61    | (403) 555-0103 | 77 Strathcona Crescent SW    | Ilse Achterberg   | (403) 555-0193  |
  lead       | Foreman                   | Plumber, gasfitter | Foreman    | 46       | 148       | 98    | (403) 555-0104 | 3611 Richmond Road SW        | Bonnie Cardinal   | (403) 555-0194  | Red Seal plumber, Gas A, confined space
  crew       | Apprentice, third year    | Plumber            | Apprentice | 29.5     | 98        | 26    | (587) 555-0105 | 1120 Bellevue Avenue SE      | Grace Okafor      | (587) 555-0195  | WHMIS, fall protection
  marc       | Gasfitter                 | Gasfitter          | Journeyman | 41       | 138       | 54    | (403) 555-0106 | 4019 Grove Hill Road SW      | Julie Tremblay    | (403) 555-0196  | Gas A, propane
  lena       | Heating technician        | HVAC/R technician  | Journeyman | 43       | 138       | 37    | (825) 555-0107 | 640 1 Avenue NE              | Martin Fuchs      | (825) 555-0197  | Refrigeration Red Seal, Gas B
  ravi       | Journeyman plumber        | Plumber            | Journeyman | 38.5     | 138       | 19    | (587) 555-0108 | 88 Taradale Drive NE         | Simran Sandhu     | (587) 555-0198  | Red Seal plumber
`)

/**
 * Logins with the role `staff` or `worker` are tied to the firm as their employer; the others
 * stand on their own. Crew without a login are marked `managed` and get an address made from their
 * name. `details` is spread last, so its columns win over those set before it.
 */
export async function people(connection: Connection, password: string): Promise<void> {
  // Hashed once and shared, so all demo accounts open with the same password and the costly hash
  // isn't repeated for each.
  const encrypted_password = await hashPassword(password)
  const names = Object.keys(logins) as Demo[]
  // The profiles come first: a sign-in without one would be given a business of its own.
  await insert(connection, 'private.profiles', [
    ...names.map((name) => ({
      id: idOf(name),
      ...logins[name],
      email: `${name}@demo.test`,
      business: BUSINESSES[name],
      staff_role: TIERS[name],
      is_agency: name === 'agent',
      ...(['staff', 'worker'].includes(logins[name].role) && { employer: firm }),
      ...details(name),
    })),
    ...Object.entries(crewWithoutLogin).map(([name, person]) => ({
      ...person,
      role: 'worker',
      employer: firm,
      managed: true,
      email: `${person.full_name.toLowerCase().replace(' ', '.')}@example.com`,
      ...details(name),
    })),
    {
      id: secondFirm,
      role: 'client',
      full_name: logins.owner.full_name,
      business: 'Elbow Valley Tool Rental',
      created_at: day(-400),
    },
  ])
  // The second business has a profile but no account to sign in with. This row is what links it to
  // the owner, so it follows the profiles.
  await insert(connection, 'owner_accounts', [{ owner_user: firm, client_id: secondFirm }])
  // Id and email must equal those of the profile written above, or the account would not find it.
  // The confirmation time is filled in so that no address is left waiting to be confirmed.
  await insert(
    connection,
    'auth.users',
    names.map((name) => ({
      id: idOf(name),
      email: `${name}@demo.test`,
      encrypted_password,
      email_confirmed_at: new Date().toISOString(),
      raw_app_meta_data: { provider: 'email', providers: ['email'] },
      raw_user_meta_data: { full_name: logins[name].full_name },
      created_at: new Date().toISOString(),
      updated_at: new Date().toISOString(),
    })),
  )
}

/**
 * Works for logins and for crew without one. Whoever isn't in `TEAM`, such as the agent, gets only
 * a creation date 400 days back. It reads `OFFICE_SALARY`, declared further down, so it can't be
 * called while this module is still loading.
 */
function details(name: string) {
  const found = TEAM.find(({ person }) => person === name)
  if (!found) return { created_at: day(-400) }
  // `person` and `since` are taken out because the remaining cells go into the profile under their
  // own names; a new column in `TEAM` must therefore be a column of the profile too.
  const { person, since, ...columns } = found
  const hired = firstOfMonth(-Number(since))
  // Takes the first two words of the name; a third would be lost.
  const [first_name, last_name] = nameOf(name).split(' ')
  // Only those with a trade get hourly pay and the level flags. A foreman counts as a journeyman
  // as well, so `lead` has both `is_lead` and `is_journeyman`. The bookkeeper has a rate but no
  // trade, and so no `pay_type`; the office manager gets a monthly salary instead.
  return {
    ...columns,
    first_name,
    last_name,
    hire_date: hired,
    created_at: hired,
    country: 'Canada',
    sms_consent: true,
    employment_type: name === 'bookkeeper' ? 'Part-time' : 'Full-time',
    employment_status: 'Active',
    ...(columns.trade && {
      pay_type: 'Hourly',
      pay_cadence: 'weekly',
      is_lead: name === 'lead',
      is_apprentice: columns.level === 'Apprentice',
      is_journeyman: ['Journeyman', 'Foreman'].includes(columns.level!),
      is_master: columns.level === 'Master',
    }),
    ...(name === 'office' && { pay_type: 'Salary', salary_amount: OFFICE_SALARY, pay_cadence: 'monthly' }),
  }
}

/** What the office manager earns a month. */
export const OFFICE_SALARY = 5200
