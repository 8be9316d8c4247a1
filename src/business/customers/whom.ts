import { supa } from '../../core/client'
import { html } from '../../core/html'
import { chooseAction } from '../../core/sheet'
import { addCustomer, allNamed, type Customer, custIdFor, meansThem, whenWritten } from './customers'

export const NOBODY_MEANT = 'Nothing was saved yet: say who is meant, or enter another name.'

/** Lets the office say which of several customers it means, or that it is a new one. Undefined when it thinks better of it. */
export function askWhich(name: string, alike: Customer[]): Promise<Customer | 'new' | undefined> {
  const choices = alike.map((customer) => {
    const { email, phone, mobile, address, city } = customer
    const label = [customer.name, email, phone || mobile, address, city].filter(Boolean).join(' · ')
    return { label, run: () => customer }
  })
  const added = { label: '＋ New customer', run: () => 'new', apart: true }
  const title = html`<span data-no-tr>${name}</span>: which one do you mean?`
  return chooseAction(title, [...choices, added]) as Promise<Customer | 'new' | undefined>
}

interface Paper {
  customer_id: string | null
  customer_name: string | null
  created_at?: string | null
}

interface Named {
  business: string
  name: string
  /** The record that was chosen in the field, if any. */
  picked: string
  /** What the form is about, as it is stored. */
  paper: Paper | null
  /** Whether its customer has it already, or has answered it. */
  isOut: boolean
}

/**
 * The id of the customer whom a paper names, found or made by `custIdFor`. Where nobody but the office can know who is meant, it is asked: of
 * several with one name, and when a paper that is out gets a name that nobody on file has. Undefined when it thinks better of it.
 */
export async function customerOf({ business, name, picked, paper, isOut }: Named): Promise<string | null | undefined> {
  const written = whenWritten(paper, name)
  const [typed, before] = [name.trim(), paper?.customer_name?.trim()]
  if (typed && !picked) {
    const named = await allNamed(business, typed).catch((error) => {
      if (isOut) throw error
      return []
    })
    const alike = named.filter((customer) => meansThem(customer, written))
    if (alike.length > 1) {
      const whom = await askWhich(typed, alike)
      return whom === 'new' ? addCustomer(business, typed) : whom?.id
    }
    if (!alike.length && isOut && paper?.customer_id && before) {
      const isSame = await askIfSame(typed, before)
      if (isSame) await correctName(paper.customer_id, before, typed)
      if (isSame !== false) return isSame && paper.customer_id
    }
  }
  return custIdFor(business, name, picked, written)
}

/** The same for the field of a form. Saved again after a failure, it is the same customer unasked. */
export async function customerIn(
  field: HTMLElement,
  business: string,
  paper: Paper | null = null,
  isOut = false,
): Promise<string | null | undefined> {
  const { value, dataset } = field as HTMLInputElement
  const name = value.trim()
  const id = await customerOf({ business, name, picked: (name && dataset.custId) || '', paper, isOut })
  if (id !== undefined) dataset.custId = id ?? ''
  return id
}

function askIfSame(name: string, before: string): Promise<boolean | undefined> {
  const title = html`<span data-no-tr>${before} → ${name}</span><br>Is this the same customer? Only then any link and answer stay theirs.`
  return chooseAction(title, [
    { label: 'Same customer, name corrected', run: () => true },
    { label: 'New customer', run: () => false },
  ]) as Promise<boolean | undefined>
}

/** Their record is corrected, too, unless it has got another name since. */
async function correctName(id: string, before: string, name: string): Promise<void> {
  const { error } = await supa.from('customers').update({ name }).eq('id', id).eq('name', before)
  if (error) throw error
}
