/*
 * Shows a change order by the token in its link and lets the customer approve it with a typed
 * name. `show` draws the order and wires its form; a submitted name goes through the dialog of
 * `ask` to `sign`. That either calls `show` again with the new state or returns a text that the
 * dialog displays. Each `show` keeps its own `order`, so what gets signed is the version on
 * screen.
 */
import { setCurrency } from '../../business/locale/currency-sign'
import { invMoney } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { say } from '../../core/page'
import type { PlainClient } from '../../core/plain-client'
import { ask } from '../ask'
import { footer, warning } from '../company'
import { content, openLink, showNotice } from '../link'

interface ChangeOrder {
  business?: string | null
  currency?: string | null
  job_name?: string | null
  title?: string | null
  description?: string | null
  requested_by?: string | null
  amount?: number | null
  /** Whether its invoice adds tax to the amount. */
  taxed?: boolean
  status?: string | null
  signer_name?: string | null
  signed_at?: string | null
  /** What it says, in short. */
  version?: string | null
}

const TEXTS = {
  invalid: 'This link is invalid.',
  notFound: 'Sorry, this change order could not be found. The link may have expired.',
}

/** Extra work on a customer's project, which they approve by their name. */
export async function openChangeOrder(): Promise<void> {
  const opened = await openLink<ChangeOrder>(TEXTS, (client, tok) => client.rpc('co_public', { tok }))
  if (!opened) return
  setCurrency(opened.found.currency)
  show(opened.found, opened.client, opened.token)
}

/**
 * Draws the whole view and wires the form in it, so it runs again for each new state. A signed
 * order is drawn without a form, hence the `?.` below.
 */
function show(order: ChangeOrder, client: PlainClient, token: string, isRewritten = false): void {
  draw(content, orderView(order, isRewritten))
  const form = content.querySelector('form')
  form?.addEventListener('submit', (event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Blanks alone count as no name. The form is `novalidate` and its input isn't `required`, so
    // it is this check that stops an empty one.
    const name = form.querySelector('input')!.value.trim()
    if (!name) return say(form.querySelector('.msg'), 'Please type your name to sign.', 'err')
    say(form.querySelector('.msg'))
    const question = `Approve this change order for ${priceOf(order)}?`
    ask({ question, verb: 'Approve', record: () => sign(name) })
  })

  // Undefined means that the page shows the new state, and `ask` closes its dialog. A text keeps
  // the dialog open for another try.
  async function sign(name: string): Promise<string | undefined> {
    const { data } = await client.rpc('co_sign', { tok: token, p_name: name, p_version: order.version })
    // The copy needs no `signed_at`: the status 'approved' is enough for `isSigned`, which swaps
    // the form for the thanks.
    if (data?.ok === true) show({ ...order, status: 'approved', signer_name: name }, client, token)
    else {
      // A signature that wasn't confirmed may still have arrived, or the order may have changed,
      // so its present state decides what the customer is told.
      const { data: now, error } = await client.rpc('co_public', { tok: token })
      // The office has withdrawn it.
      if (!now && !error) return void showNotice(TEXTS.notFound)
      // No answer, or the same order as before, means that there is nothing new to show: the
      // customer stays in the dialog and may try again.
      if (!now || JSON.stringify(now) === JSON.stringify(order)) {
        return "Sorry, we couldn't record your signature. Please try again."
      }
      // The office may have approved it by itself: at the price that the customer read, or at another.
      const isAgreed = isSigned(now) && (now.signer_name || now.version === order.version)
      // If version 'a' was on screen and 'a' is now approved, the customer gets the thanks. If 'b'
      // is approved without a signer's name, they get the warning instead. An order that is still
      // unsigned comes back with the warning and a form, which then signs the new version.
      show(now, client, token, !isAgreed)
    }
    // The thanks or the warning stands at the top, while the form is at the bottom.
    window.scrollTo(0, 0)
  }
}

/**
 * A signing date is enough by itself, whatever the status says.
 */
const isSigned = ({ status, signed_at }: ChangeOrder) =>
  status === 'approved' || status === 'invoiced' || Boolean(signed_at)

/**
 * Tax is only mentioned, not worked out. The question in the dialog uses the same text as the
 * page.
 */
const priceOf = ({ amount, taxed }: ChangeOrder) => `${invMoney(amount)}${taxed ? ' plus tax' : ''}`

/** `isRewritten`: it says something else than the customer agreed to. */
function orderView(order: ChangeOrder, isRewritten: boolean): Markup {
  const { business, job_name, title, description, requested_by, signer_name } = order
  const signed = isSigned(order)
  const amount = priceOf(order)
  // Picked in any case, but drawn only when `isRewritten` is set.
  const changed = signed
    ? 'This change order was changed while you were reading it. Please contact us.'
    : 'This change order was changed while you were reading it. Please look at it again before you sign.'
  return html`${isRewritten && warning(changed)}<section class="panel change">
      ${signed && !isRewritten && html`<p class="msg ok" role="status"><b>✓ Approved &amp; signed</b>${signer_name && ` by ${signer_name}`}. Thank you!</p>`}
      <h1>CHANGE ORDER</h1>
      <p class="muted">${business}${job_name && html` · Project: ${theirs(job_name)}`}</p>
      <h2 data-no-tr>${title}</h2>
      ${description && description !== title && html`<p class="muted" data-no-tr>${description}</p>`}
      ${requested_by && html`<p>Requested on site by: <b data-no-tr>${requested_by}</b></p>`}
      <p class="figure">${amount}</p>
      <p class="terms">This work is <b>outside the original contract scope</b>. By signing, you authorize this additional work and agree to an additional billing of <b>${amount}</b>, subject to the original contract payment terms.</p>
      ${
        !signed &&
        html`<form novalidate>
          <div class="field"><label for="signer">Type your full name to approve &amp; sign</label>
            <input id="signer" autocomplete="name" maxlength="200" placeholder="Your full name"></div>
          <button class="btn big full">Approve &amp; sign</button>
          <p class="msg" role="alert"></p>
        </form>`
      }
    </section>
    ${footer}`
}
