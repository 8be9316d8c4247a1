import { supa } from '../../core/client'
import { html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import type { Database } from '../../core/tables'
import { run } from '../../shell/areas'
import { catalogManager, openChosen } from '../directory'
import { customerForm, idOf, prefix } from './form'

type Customer = Database['public']['Tables']['customers']['Row']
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
  async read(business) {
    const { data, error } = await supa.rpc('list_customers', { p_owner: business })
    if (error) throw new Error(error.message)
    return data
  },
  row: customerRow,
  text: (customer) =>
    [customer.name, customer.company, customer.email, phoneOf(customer), placeOf(customer)].join('\n'),
  form: customerForm,
  respond: { view: openProfile },
})

const initClientCustomers = ({ id }: { id: string }) => customers.open(id)
/** The same for the operator, who chooses among all businesses: `accounts` offers them as options. */
const initAdminCustomers = (accounts: string) => openChosen(customers, 'acu-client', accounts)

function customerRow(customer: Listed): Markup {
  const { id, name, company, email } = customer
  return html`<tr data-id="${id}">
    <td data-no-tr><b>${name}</b>${company && company !== name && html`<small>${company}</small>`}</td>
    <td data-no-tr>${email?.split(/(?<=@)/).map((part) => html`${part}<wbr>`)}</td>
    <td class="id" data-no-tr>${phoneOf(customer)}</td>
    <td class="place" data-no-tr>${placeOf(customer)}</td>
    <td><div class="acts">
      ${WF.openCustomerView && html`<button type="button" class="mini" data-do="view">View</button>`}
      <button type="button" class="mini" data-do="edit"><i data-ic=edit></i>Edit</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
    </div></td>
  </tr>`
}

const phoneOf = ({ phone, mobile }: Listed) => phone || mobile
const placeOf = ({ city, province }: Listed) => [city, province].filter(Boolean).join(', ')

async function openProfile(id: string): Promise<void> {
  const { data, error } = await supa.from('customers').select('*').eq('id', id).single()
  if (error) throw new Error(error.message)
  await run('openCustomerView', data, idOf('list'))
}

publish({ initClientCustomers, initAdminCustomers })
