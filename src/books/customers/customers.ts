/*
 * Lists the customers of a business and ties that list to the form that adds and changes them.
 * catalogManager does the loading, searching, editing and deleting; what is given here are the
 * columns, the source of the rows and the profile view. The two openers are published for the
 * pages to call, one with a business id, the other with a picker of businesses.
 */
import { supa } from '../../core/client'
import { html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { publish, WF } from '../../core/namespace'
import type { Database } from '../../core/tables'
import { run } from '../../shell/areas'
import { catalogManager, openChosen } from '../directory'
import { customerForm, idOf, prefix } from './form'

type Customer = Database['public']['Tables']['customers']['Row']
/**
 * What a row of the list carries. Editing and the profile each fetch the whole record by id.
 */
type Listed = Pick<Customer, 'id' | 'name' | 'company' | 'email' | 'phone' | 'mobile' | 'city' | 'province'>

declare module '../../core/namespace' {
  interface Namespace {
    initClientCustomers?: typeof initClientCustomers
    initAdminCustomers?: typeof initAdminCustomers
  }
}

const customers = catalogManager<'customers', Listed>({
  table: 'customers',
  noun: 'customer',
  prefix,
  source: stored('list_customers'),
  columns: [
    { head: 'Name', text: ({ name }) => name, cell: nameCell, sort: 'by_name' },
    { head: 'Email', text: ({ email }) => email, cell: emailCell, sort: 'email' },
    { head: 'Phone', text: phoneOf, cell: (customer) => untranslated(phoneOf(customer)), as: 'id' },
    {
      head: 'Location',
      text: placeOf,
      cell: (customer) => untranslated(placeOf(customer)),
      as: 'place',
      sort: 'city',
    },
    { head: '', cell: actionsCell },
  ],
  form: customerForm,
  respond: { view: openProfile },
})

const initClientCustomers = ({ id }: { id: string }) => customers.open(id)
/** The same for the operator, who chooses among all businesses: `accounts` offers them as options. */
const initAdminCustomers = (accounts: string) => openChosen(customers, 'acu-client', accounts)

function untranslated(text: string | null): Markup {
  return text ? html`<span data-no-tr>${text}</span>` : html``
}

/**
 * The company is left out where it would repeat the name: a business called Ruiz Dental shows that
 * once.
 */
function nameCell({ name, company }: Listed): Markup {
  return html`<b data-no-tr>${name}</b>${company && company !== name && html`<small data-no-tr>${company}</small>`}`
}

function emailCell({ email }: Listed): Markup {
  return html`${email && html`<span data-no-tr>${mailAddress(email)}</span>`}`
}

/**
 * The value of data-do names the response: "view" is given above, "edit" and "delete" come from
 * catalogManager. View is drawn only if its opener is there when the row is drawn.
 */
function actionsCell(): Markup {
  return html`<div class="acts">
    ${WF.openCustomerView && html`<button type="button" class="mini" data-do="view">View</button>`}
    <button type="button" class="mini" data-do="edit"><i data-ic=edit></i>Edit</button>
    <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
  </div>`
}

function phoneOf({ phone, mobile }: Listed): string | null {
  // An empty phone gives way to the mobile number just as null does.
  return phone || mobile
}

function placeOf({ city, province }: Listed): string {
  // A missing part takes its comma along: Canmore without a province gives "Canmore", and neither
  // gives an empty text.
  return [city, province].filter(Boolean).join(', ')
}

async function openProfile(id: string): Promise<void> {
  // single() reports an error when no row comes back, so a customer deleted meanwhile ends in the
  // throw below.
  const { data, error } = await supa.from('customers').select('*').eq('id', id).single()
  if (error) throw new Error(error.message)
  await run('openCustomerView', data, idOf('list'))
}

publish({ initClientCustomers, initAdminCustomers })
