import { symbolFor } from '../../src/business/locale/countries'
import { html, type Markup } from '../../src/core/html'
import type { Context, Service } from '../context'
import { recordCheckout } from '../functions/confirm-checkout'
import { readBody } from '../http'
import { howToOpen } from '../stand-ins'
import styles from './cards.css?inline'
import { localPage } from './page'
import { moveCheckout } from './trial-cards'

interface Asked {
  business: string
  purpose: string
  amount: number
  currency: string | null
  paid_address: string
  cancel_address: string
  state: 'open' | 'paid' | 'ended'
}

/** Stands in for the card provider's payment page, `/checkout/<id>`. Trial cards only: nobody types a real number here. */
export const checkoutPage: Service = async (request, { path, sender, context }) => {
  // Whoever opens it pays an invoice without money.
  if (!sender.standIns) return page('Payment', html`<h1>Card payments aren’t switched on here</h1>${howToOpen}`, 404)
  const id = path.slice(1)
  if (id.startsWith('acct_')) return connecting(request, context, id)
  const read = async () =>
    (
      await context.database.query<Asked>(
        'select business, purpose, amount::float, currency, paid_address, cancel_address, state from local.checkouts where id = $1',
        [id],
      )
    ).rows[0]
  let asked = await read()
  if (!asked)
    return page('Payment', html`<h1>There is no such payment</h1><p>Open the link from your invoice again.</p>`, 404)
  let declined = false
  if (request.method === 'POST') {
    const form = new URLSearchParams((await readBody(request, 1000)).toString('utf8'))
    declined = form.get('card') !== 'good'
    if (!declined) {
      await moveCheckout(context, id, 'paid')
      asked = (await read())!
      // A provider tells the business by itself, too: the customer may never come back to the invoice.
      if (asked.state === 'paid') await recordCheckout(context, id, asked)
    }
  }
  if (asked.state === 'paid') return new Response(null, { status: 303, headers: { location: asked.paid_address } })
  if (asked.state === 'ended') return page('Payment closed', closed(asked), 410)
  return page(`Pay ${asked.business}`, form(asked, declined))
}

/** Where a business would answer the provider's questions about itself. */
async function connecting(request: Request, { database }: Context, id: string): Promise<Response> {
  const { rows } = await database.query<{ back: string | null }>('select back from local.card_accounts where id = $1', [
    id,
  ])
  const back = rows[0]?.back
  if (!back) return page('Card payments', html`<h1>There is no such account</h1>`, 404)
  if (request.method === 'POST') {
    await database.query('update local.card_accounts set enabled = true where id = $1', [id])
    return new Response(null, { status: 303, headers: { location: back } })
  }
  return page(
    'Connect card payments',
    html`<h1>Connect card payments</h1>
    <p>Here the card provider would ask about your business and where to pay its money to.</p>
    <form method="post">
      <button class="btn big full">Connect</button>
      <a class="btn bare full" href="${back}">Cancel and go back</a>
    </form>`,
  )
}

function form({ business, purpose, amount, currency, cancel_address }: Asked, declined: boolean): Markup {
  const price = symbolFor(currency) + amount.toFixed(2)
  return html`<p class="muted">Pay ${business}</p>
    <h1>${price}</h1>
    <p>${purpose}</p>
    <form method="post">
      ${declined && html`<p class="msg err" role="alert">This card was declined and nothing was charged. Choose another card, or go back.</p>`}
      <fieldset>
        <legend>Card</legend>
        <label><input type="radio" name="card" value="good" checked> <span><b>•••• 4242</b> is accepted</span></label>
        <label><input type="radio" name="card" value="declined"> <span><b>•••• 0002</b> is declined</span></label>
      </fieldset>
      <button class="btn big full">Pay ${price}</button>
      <a class="btn bare full" href="${cancel_address}">Cancel and go back</a>
    </form>`
}

function closed({ business, cancel_address }: Asked): Markup {
  return html`<h1>This payment page is closed</h1>
    <p>The invoice of ${business} was paid meanwhile, or a newer page was opened for it. Nothing was charged here.</p>
    <a class="btn full" href="${cancel_address}">Back to the invoice</a>`
}

function page(title: string, content: Markup, status = 200): Response {
  const body = html`<main class="checkout">
    <section class="panel">${content}</section>
    <footer>This page stands in for the card provider. The cards are trial cards: no money moves.</footer>
  </main>`
  return localPage(title, body, { status, styles })
}
