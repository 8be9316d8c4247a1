import { singleCountries } from '../../business/locale/countries'
import { settingsOf } from '../../business/settings'
import { openDialog } from '../../core/dialog'
import { callFunction } from '../../core/functions'
import { draw, html } from '../../core/html'
import { $, leaveFor } from '../../core/page'
import { toast } from '../../core/toast'
import { webAddress } from '../../core/web-address'
import { settingsForm } from './form'

/** How the provider sent somebody back, by the `stripe` of the page's address. */
const RETURNS = new Map([
  ['connected', { kind: 'ok', text: '✓ Stripe connected — you can now take card payments.' }],
  ['error', { kind: 'err', text: 'Stripe connection failed. Please try again.' }],
  ['cancelled', { kind: 'err', text: 'Stripe connection was cancelled.' }],
])

/** The business's own payment page, for those who connect no account. */
export const payLink = settingsForm({
  form: 'pay-form',
  message: 'pay-msg',
  settings: [
    { column: 'default_pay_url', field: 'pay-defaulturl' },
    { column: 'pay_instructions', field: 'pay-instructions' },
  ],
  saved: (_changed, { default_pay_url: link }) =>
    link && !webAddress(link)
      ? 'Saved ✓ But invoices show no Pay button, because the link doesn’t begin with https://.'
      : 'Saved ✓',
})

/** What the address says about a visit to the provider that has just ended. */
export const returned = () => new URLSearchParams(window.location.search).get('stripe')

/** Shows whether the business takes cards. */
export function showConnection(business: string): void {
  const { stripe_account_id: account, stripe_charges_enabled: isOpen } = settingsOf(business)
  const [pill, state, text] = !account
    ? [
        '',
        'Not connected',
        'Connect your own Stripe to charge the exact invoice amount, paid straight to you — fully automatic.',
      ]
    : isOpen
      ? [
          'paid plain',
          '✓ Stripe connected',
          'Card payments go straight into your Stripe and the invoice is marked paid automatically.',
        ]
      : [
          'unpaid',
          'Linked — finish Stripe onboarding',
          'Stripe needs a few more details before it can accept payments. Click below to finish.',
        ]
  const note = RETURNS.get(returned() ?? '')
  draw(
    $('stripe-status'),
    html`<p><span class="pill ${pill}">${state}</span> ${text}</p>${note && html`<p class="msg ${note.kind}" role="status">${note.text}</p>`}`,
  )
  $('stripe-connect-btn')!.textContent = account ? 'Re‑connect Stripe' : 'Connect Stripe'
}

/** Leads to the provider's questions. The client's own header names the business that somebody acts for. */
export async function connect(): Promise<void> {
  let { answer, failure } = await link({})
  if (answer?.ask === 'country') {
    const told = await askCountry()
    if (!told) return
    ;({ answer, failure } = await link(told))
  }
  if (failure) return toast(`Couldn't reach Stripe Connect: ${failure}`)
  if (answer?.url) return leaveFor(answer.url)
  toast(answer?.error || "Stripe Connect isn't set up yet. Ask the admin to finish Connect setup.")
}

const link = (told: object) => callFunction('stripe-connect?action=link', { ...told })

/** The settings may name a currency, such as the euro, and no single country. */
function askCountry() {
  const options = [{ value: '', label: '— choose —' }, ...singleCountries()]
  return openDialog({
    title: 'Which country is your business in?',
    note: 'Stripe opens your account there, and it can’t be moved later.',
    fields: [{ name: 'country', label: 'Country', type: 'select', options, required: true }],
    okText: 'Continue',
  })
}
