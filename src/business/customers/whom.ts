import { supa } from '../../core/client'
import { html } from '../../core/html'
import { chooseAction } from '../../core/sheet'
import { isSameName } from '../name-match'
import {
  addCustomer,
  allNamed,
  type Customer,
  custIdFor,
  justNamed,
  meansThem,
  recordsOf,
  whenWritten,
} from './customers'

export const NOBODY_MEANT = 'Nothing was saved yet: say who is meant, or enter another name.'

/** Lets the office say which of several customers it means, or that it is a new one. Undefined when it thinks better of it. */
export function askWhich(name: string, alike: Customer[]): Promise<Customer | 'new' | undefined> {
  // A thumb shouldn't hit the namesake.
  const choices = alike.map((customer, place) => ({ label: factsOf(customer), run: () => customer, apart: place > 0 }))
  const added = { label: '＋ New customer', run: () => 'new', apart: true }
  const title = html`<span data-no-tr>${name}</span>: which one do you mean?`
  return chooseAction(title, [...choices, added]) as Promise<Customer | 'new' | undefined>
}

const factsOf = ({ name, email, phone, mobile, address, city }: Customer) =>
  [name, email, phone || mobile, address, city].filter(Boolean).join(' · ')

interface Paper {
  id?: string
  customer_id: string | null
  customer_name: string | null
  created_at?: string | null
}

/** Whether its customer has a paper already, or has answered it. The table is named where link and answer end once it is somebody else's. */
type Out = boolean | 'estimates' | 'invoices' | 'jobs'

interface Named {
  business: string
  name: string
  /** The record that was chosen in the field, if any. */
  picked: string
  /** What the form is about, as it is stored. */
  paper: Paper | null
  out: Out
  /** The id of a paper that says how to reach them, as it is or will be stored. */
  addressed?: string
}

/** Whom the office has called another customer than a paper's. Saved again after a failure, it isn't asked again. */
const others = new WeakMap<Paper, string | null>()

/**
 * The id of the customer whom a paper names, found or made by `custIdFor`. Where nobody but the office can know who is meant, it is asked: of
 * several with one name, and when a paper that is out would get another record than its own. Undefined when it thinks better of it.
 */
export async function customerOf(named: Named): Promise<string | null | undefined> {
  const { business, name, picked, paper, out, addressed } = named
  const written = whenWritten(paper, name)
  const typed = name.trim()
  // With the name link and answer would go, which nobody has asked for.
  if (!typed && paper?.customer_name && typeof out === 'string') throw new Error(NOBODY_MEANT)
  const isRenamed = !isSameName(paper?.customer_name ?? '', typed)
  // Whoever leaves the name as it was means the same customer.
  const whom = picked || (!isRenamed && paper?.customer_id) || (await whomNamed(business, typed, written, out))
  if (whom === undefined) return
  const find = () =>
    whom === 'new' ? addCustomer(business, typed, addressed) : custIdFor(business, name, whom, written, addressed)

  // Whoever has no record is known by their name.
  const isOther = paper?.customer_id ? whom !== paper.customer_id : isRenamed && typeof out === 'string'
  if (!typed || !paper?.customer_name || !out || !isOther || whom === others.get(paper)) return find()
  const isSame = await askIfSame(paper, typed, whom)
  if (isSame === undefined) return
  const own = isSame && (await correctName(paper, typed))
  if (own) return own
  const id = await find()
  if (isSame) await giveRecord(paper, out, id)
  else others.set(paper, id)
  return id
}

/** Who has a name: the only one, whom the office chooses, or nobody yet. Undefined when it was asked and didn't say. */
async function whomNamed(business: string, name: string, written: string | null | undefined, out: Out) {
  const named = await allNamed(business, name).catch((error) => {
    if (out) throw error
    return []
  })
  const alike = named.filter((customer) => meansThem(customer, written))
  const chosen = alike.length > 1 ? await askWhich(name, alike) : (alike[0] ?? '')
  return typeof chosen === 'object' ? chosen.id : chosen
}

/** What a form does with whoever is picked in its field: they bring their e-mail, taxes and terms. */
export const takers = new WeakMap<HTMLElement, (customer: Customer) => void>()

/** The same for the field of a form, where they count as picked. Saved again after a failure, it is the same customer unasked. */
export async function customerIn(
  field: HTMLElement,
  business: string,
  paper: Paper | null = null,
  out: Out = false,
  addressed?: string,
): Promise<string | null | undefined> {
  const { value, dataset } = field as HTMLInputElement
  const name = value.trim()
  const picked = (name && dataset.custId) || ''
  const id = await customerOf({ business, name, picked, paper, out, addressed })
  if (id === undefined) return
  const take = takers.get(field)
  // Whose record was deleted has a new one, and only the paper knows their address, taxes and terms.
  const isAnew = justNamed.has(id) && (id === paper?.customer_id || isSameName(paper?.customer_name ?? '', name))
  if (take && id && id !== picked && !isAnew) (await recordsOf([id])).forEach(take)
  // By now the field may be about another record.
  if (value === (field as HTMLInputElement).value) dataset.custId = id ?? ''
  return id
}

async function askIfSame(paper: Paper, name: string, whom: string): Promise<boolean | undefined> {
  const { customer_id, customer_name } = paper
  // Two with one name are told apart by what else is known of them.
  const known = isSameName(name, customer_name!) ? await recordsOf([customer_id, whom]) : []
  const called = (id: string | null, otherwise: string) =>
    known.filter((one) => one.id === id).map(factsOf)[0] ?? otherwise
  const title = html`<span data-no-tr>${called(customer_id, customer_name!)} → ${called(whom, name)}</span><br>Is this the same customer? Only then any link and answer stay theirs.`
  return chooseAction(title, [
    { label: 'Same customer, name corrected', run: () => true },
    { label: 'Another customer', run: () => false, apart: true },
  ]) as Promise<boolean | undefined>
}

/** The record of a paper's customer gets their name, unless it has got another one since. Nothing where they are on file no more. */
async function correctName({ customer_id, customer_name }: Paper, name: string): Promise<string | undefined> {
  const [own] = await recordsOf([customer_id])
  if (own && isSameName(own.name, customer_name!)) {
    const { error } = await supa.from('customers').update({ name }).eq('id', own.id)
    if (error) throw error
  }
  return own?.id
}

/** Only whoever is known by their record may get another name and keep link and answer, so that the paper names it first. */
async function giveRecord(paper: Paper, table: Out, customer_id: string | null): Promise<void> {
  if (typeof table !== 'string') return
  if (!customer_id) throw new Error(NOBODY_MEANT)
  const { error } = await supa.from(table).update({ customer_id }).eq('id', paper.id!)
  if (error) throw error
  paper.customer_id = customer_id
}
