import { openDialog } from '../core/dialog'

const METHODS = ['E-transfer', 'Cash', 'Cheque', 'Direct deposit', 'Credit card', 'Debit', 'PayPal', 'Other']

/** Asks how a payment was made, and says what for when that is given. Resolves with null when the person cancels. */
export async function askMethod(usual?: string | null, paid = ''): Promise<string | null> {
  const chosen = usual || METHODS[0]!
  const options = METHODS.includes(chosen) ? METHODS : [chosen, ...METHODS]
  const entered = await openDialog({
    title: '💳 Record payment',
    note: `${paid && `${paid}\n`}How was this payment made?`,
    fields: [{ name: 'method', label: 'Payment method', type: 'select', value: chosen, options }],
    okText: 'Save payment',
  })
  return entered && (entered.method || 'Other')
}
