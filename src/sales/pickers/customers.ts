import { allNamed, type Customer, customerNamed, findCustomers, meansThem } from '../../business/customers/customers'
import { askWhich, NOBODY_MEANT, takers } from '../../business/customers/whom'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { saveNew } from '../../core/save-new'
import { factsLine, suggest } from '../../core/suggestions'
import { attempt } from '../../shell/attempt'
import { businessOf, type Owner } from './search'

const LINK_PAUSE = 250
const SUGGESTED = 8

export interface CustomerPickerOptions {
  owner?: Owner
  onSelect?: (customer: Customer) => void
  onType?: () => void
  /** When the name in the field was written, if not now. */
  written?: (name: string) => string | null | undefined
}

/**
 * Lets a text field find the business's customers, or add one without leaving the form.
 * The id of the customer meant lies in the field's `data-cust-id`, empty while nobody in particular is.
 */
export function mountCustomerPicker(input: HTMLInputElement | null | undefined, options: CustomerPickerOptions = {}) {
  if (!input) return null
  const business = () => businessOf(options.owner)

  const link = (customer: Customer) => {
    input.dataset.custId = customer.id
    attempt(() => options.onSelect?.(customer))
  }
  const choose = (customer: Customer) => {
    list?.close()
    input.value = customer.name
    link(customer)
  }
  const addNew = async (name = '') => {
    const customer = await askForCustomer(business(), name)
    if (customer) choose(customer)
  }
  const list = suggest<Customer>(input, {
    label: 'Customers',
    pause: 150,
    searchOnEntry: true,
    onSearch: () => (input.dataset.custId = ''),
    onText: () => attempt(() => options.onType?.()),
    // Nobody is told that there is no match when nobody could look.
    find: async (text) => (text && business() ? findCustomers(business(), text, SUGGESTED).catch(() => null) : []),
    option: ({ name, phone, email }) => html`<b data-no-tr>${name}</b>${factsLine([phone, email])}`,
    none: 'No match — add them below.',
    addLabel: (text) => `＋ Add new client${text && ` “${text}”`}`,
    choose,
    add: addNew,
  })
  if (!list) return null
  input.dataset.custId ??= ''
  if (options.onSelect) takers.set(input, link)

  /** Finds out whom a typed name means. */
  const recognise = async () => {
    clearTimeout(timer)
    const text = input.value
    const owner = business()
    if (input.dataset.custId || !text.trim()) return
    const customer = await customerNamed(owner, text.trim()).catch(() => null)
    if (!customer || !meansThem(customer, options.written?.(text))) return
    // By now the field may say something else, or the form be about another business.
    if (!input.dataset.custId && input.value === text && owner === business()) link(customer)
  }
  let timer = 0
  let entered = { name: '', id: '' }
  input.addEventListener('focus', () => {
    // The name is looked up once the field is left for good.
    clearTimeout(timer)
    entered = { name: input.value, id: input.dataset.custId ?? '' }
  })
  input.addEventListener('blur', () => {
    // Whoever only looked in meant the same customer, though another may have that name, too.
    if (input.value === entered.name) input.dataset.custId ||= entered.id
    clearTimeout(timer)
    timer = window.setTimeout(recognise, LINK_PAUSE)
  })
  return {
    addNew,
    /** For whoever saves right after the name was typed. */
    recognise,
    setValue(name?: string | null, id?: string | null) {
      input.value = name ?? ''
      input.dataset.custId = id ?? ''
    },
    clear() {
      list.close()
      input.value = ''
      input.dataset.custId = ''
    },
  }
}

/** Asks for a new customer and saves them. Where the name is on file already, the office says whether it means somebody else. */
async function askForCustomer(business: string, proposed: string): Promise<Customer | null> {
  const id = uuid()
  let customer: Customer | null = null
  await openDialog({
    title: '＋ Add new client',
    note: 'Saved to your customer list and selected here — your line items and everything else stay put.',
    okText: 'Save client',
    fields: [
      { name: 'name', label: 'Name / company', value: proposed, required: true },
      { name: 'email', label: 'Email', type: 'email' },
      { name: 'phone', label: 'Phone' },
      {
        name: 'sms_consent',
        type: 'checkbox',
        label: 'Text this client service updates (appointment reminders, crew on the way)',
        hint: '— only if they agreed to receive texts; reply STOP opts out',
      },
      { name: 'address', label: 'Billing address', type: 'textarea' },
    ],
    async save({ name, email, phone, address, sms_consent }) {
      const alike = (await allNamed(business, name)).filter((known) => known.id !== id)
      const whom = alike.length ? await askWhich(name.trim(), alike) : 'new'
      if (!whom) return NOBODY_MEANT
      if (whom !== 'new') {
        customer = whom
        return
      }
      const { error, id: stored } = await saveNew('customers', {
        id,
        owner: business,
        name: name.trim(),
        email: email.trim() || null,
        phone: phone.trim() || null,
        address: address.trim() || null,
        sms_consent: sms_consent === true,
        sms_consent_at: sms_consent ? new Date().toISOString() : null,
      })
      if (error) return `Couldn't save the client: ${explain(error.message)}`
      customer = (await allNamed(business, name)).find((made) => made.id === stored) ?? null
    },
  })
  return customer
}
