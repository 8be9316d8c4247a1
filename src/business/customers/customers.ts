import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { saveAlong } from '../../core/save-new'
import { kindOf } from '../kind'
import { likeLiterally, withName } from '../name-match'
import { cityLine } from '../sender'

/** The people and companies that a business works for, by name. */
export const customers = kindOf({
  table: 'customers',
  business: 'owner',
  label: 'Customers',
  order: [['name', true]],
  searched: ['name', 'email', 'phone'],
  written: ['add_lead_as_customer'],
})

export const COLUMNS =
  'id, name, email, tax_exempt, payment_terms, phone, mobile, address, city, province, postal_code, ship_address, ship_city, ship_province, ship_postal, name_since'

export type Customer = Awaited<ReturnType<typeof allNamed>>[number]

const FIELDS = COLUMNS.split(', ') as (keyof Customer)[]

type Addressed = Partial<Record<'address' | 'city' | 'province' | 'postal_code', string | null>>

/** Where a customer is, as papers write it. The database answers alike (`wf.postal_address`). */
export function postalAddress({ address, ...place }: Addressed): string | null {
  return [address?.trim(), cityLine(place)].filter(Boolean).join('\n') || null
}

type Served = Addressed & Partial<Record<'ship_address' | 'ship_city' | 'ship_province' | 'ship_postal', string | null>>

/** Where a customer wants the work done. */
export function workAddress(customer: Served): string {
  const { ship_address, ship_city, ship_province, ship_postal, address, city, province, postal_code } = customer
  const parts = ship_address
    ? [ship_address, ship_city, ship_province, ship_postal]
    : [address, city, province, postal_code]
  return parts.filter(Boolean).join(', ')
}

/** The customer of a business with a name, however it is spelt in capitals. Where several have it, it tells nobody who is meant. */
export async function customerNamed(business: string | null | undefined, name: string | null | undefined) {
  const [found, other] = await allNamed(business, name)
  return other ? null : (found ?? null)
}

export async function allNamed(business: string | null | undefined, name: string | null | undefined) {
  if (!business || !name?.trim()) return []
  const { data, error } = await supa
    .from('customers')
    .select(COLUMNS)
    .eq('owner', business)
    .ilike('name', likeLiterally(name.trim()))
    .order('created_at')
  if (error) throw new Error(error.message)
  return data.filter((customer) => withName([customer], name))
}

interface Named {
  customer_id?: string | null
  customer_name?: string | null
  created_at?: string | null
}

/**
 * Whether a name means a customer. Where somebody else had it before, whose record was deleted or renamed since, what was written until
 * then is theirs. `written` is null where nobody knows when, and missing where somebody writes it now.
 */
export const meansThem = ({ name_since }: Pick<Customer, 'name_since'>, written?: string | null): boolean =>
  !name_since || written === undefined || Date.parse(written ?? '') >= Date.parse(name_since)

/** When the name in a form was written: long ago where it still stands there as on a record that names nobody on file. */
export function whenWritten(record: Named | null | undefined, name: string | null): string | null | undefined {
  const isOld = record && !record.customer_id && record.customer_name?.trim() === name?.trim()
  return isOld ? (record.created_at ?? null) : undefined
}

/**
 * Where to write to the customer of a record. A name counts only where the record names nobody on file, and only one customer
 * has it: others of that name mustn't read what isn't theirs. It throws when nobody could look.
 */
export async function emailOf(
  { customer_id, customer_name, created_at }: Named,
  business: string | null | undefined,
): Promise<string> {
  if (customer_id) return (await customers.byId([customer_id], ['email']))[0]?.email ?? ''
  const found = await customerNamed(business, customer_name)
  return (found && meansThem(found, created_at ?? null) && found.email) || ''
}

/** All that forms know of customers, by their ids. */
export const recordsOf = (ids: (string | null | undefined)[]): Promise<Customer[]> => customers.byId(ids, FIELDS)

/** So many customers at most in whose name, address or number a text is found. */
export function findCustomers(business: string, text: string, most: number): Promise<Customer[]> {
  return customers.find(business, FIELDS, { text, most })
}

/**
 * The id of the business's customer of that name, made when the name is new. Whoever was `picked` is meant, unless their
 * record was deleted since. `written` is when the name was, if not now. Without an answer, or where several have the name,
 * the caller saves its document without the link. Whoever is new has the e-mail address of the `paper` with this id.
 */
export async function custIdFor(
  owner: string | null | undefined,
  name: string | null | undefined,
  picked?: string | null,
  written?: string | null,
  paper?: string,
) {
  const wanted = String(name ?? '').trim()
  const found = picked ? await customers.byId([picked], ['name']).catch(() => [picked]) : []
  if (found.length) return picked!
  if (!owner || !wanted) return null
  try {
    const [known, other] = await allNamed(owner, wanted)
    if (known) return !other && meansThem(known, written) ? known.id : null
    return await addCustomer(owner, wanted, paper)
  } catch {
    return null
  }
}

/** Whom this page has put on file by their name alone. */
export const justNamed = new Set<string | null>()

/** Nothing where the record couldn't be made. */
export async function addCustomer(owner: string, name: string, email_from?: string): Promise<string | null> {
  const made = await saveAlong('customers', { id: uuid(), owner, name, email_from })
  if (made.error) return null
  justNamed.add(made.id)
  return made.id
}

interface Payer {
  owner: string
  customer_id?: string | null
  customer_name?: string | null
}

/** How a customer paid the last time, to offer it first. Nothing while nobody can tell. */
export async function usualMethod({ owner, customer_id, customer_name }: Payer): Promise<string | null> {
  const record = supa.from('customers').select('payment_method').eq('owner', owner)
  const own = customer_id ? record.eq('id', customer_id) : record.eq('name', customer_name ?? '')
  return (await own.limit(1)).data?.[0]?.payment_method ?? null
}

/** Keeps how a customer paid, to offer it first the next time. Their record may have another name by now. */
export async function rememberMethod(
  owner: string | null | undefined,
  name: string | null | undefined,
  method: string | null | undefined,
  id?: string | null,
): Promise<void> {
  if (!owner || !(id || name) || !method) return
  try {
    const records = supa.from('customers').update({ payment_method: method }).eq('owner', owner)
    await (id ? records.eq('id', id) : records.eq('name', name!))
  } catch {
    // The payment itself is recorded elsewhere.
  }
}
