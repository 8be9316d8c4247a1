import { openDialog } from '../core/dialog'

/** How a single payment comes in, the most usual way first. */
export const METHODS = ['E-transfer', 'Cash', 'Cheque', 'Direct deposit', 'Credit card', 'Other']
const ALL_METHODS = METHODS.toSpliced(-1, 0, 'Debit', 'PayPal')

/** They all, with how somebody paid or usually pays: that stays as it is unless it is changed. */
export const methodsWith = (method?: string | null) =>
  !method || METHODS.includes(method) ? METHODS : [method, ...METHODS]

/** Asks how a payment was made, and says what for when that is given. Resolves with null when the person cancels. */
export async function askMethod(usual?: string | null, paid = ''): Promise<string | null> {
  const chosen = usual || METHODS[0]!
  const options = ALL_METHODS.includes(chosen) ? ALL_METHODS : [chosen, ...ALL_METHODS]
  const entered = await openDialog({
    title: '💳 Record payment',
    note: `${paid && `${paid}\n`}How was this payment made?`,
    fields: [{ name: 'method', label: 'Payment method', type: 'select', value: chosen, options }],
    okText: 'Save payment',
  })
  return entered && (entered.method || 'Other')
}
