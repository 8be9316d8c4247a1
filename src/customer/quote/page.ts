/*
 * Shows the quote form of the business whose link was opened, and sends what is typed there to the
 * office. The token of the link is exchanged for the company, and client and token are then held
 * for the submit. Submitting turns the fields into a request through requestOf, checks the
 * required answers and calls the server. Success replaces the form with a thank-you; a failure is
 * told in the form's message line and leaves the typed text in place for another try. The link's
 * `hm` value serves both the count of visits and the request.
 */
import { busy } from '../../core/busy'
import { draw, html, type Markup } from '../../core/html'
import { tab } from '../../core/memory'
import { say } from '../../core/page'
import type { PlainClient } from '../../core/plain-client'
import { type Company, footer, hideBrokenImages, wear } from '../company'
import { content, link, openLink } from '../link'
import { formHead, thanks, timeFields } from '../wishes'
import { codeOf, requestOf, type Wishes } from './request'

const TEXTS = {
  invalid: 'This link is invalid.',
  notFound: 'Sorry, this quote form could not be found. Please check the link.',
}

/** Anybody with the business's link asks for a quote. */
export async function openQuoteForm(): Promise<void> {
  const opened = await openLink<Company>(TEXTS, (client, tok) => client.rpc('quote_intake_public', { tok }))
  if (!opened) return
  const { client, token, found: company } = opened
  hideBrokenImages(content)
  wear(company)
  draw(content, formView(company))
  countVisit(client)
  const form = content.querySelector('form')!
  form.addEventListener('submit', (event) => {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // answer of the call.
    event.preventDefault()
    busy(form.querySelector('button'), () => sendRequest(client, token, form, company), 'Sending…')
  })
}

/** Counts that a homeowner’s link led here, once a tab. */
function countVisit(client: PlainClient): void {
  const p_code = codeOf(link.get('hm'))
  const counted = `zb_ref_logged_${p_code}`
  // The code is part of the key, so another homeowner's link opened in the same tab still counts.
  // A link without a usable code, such as `hm=--`, cleans to an empty string and is not counted.
  if (!p_code || tab.recall(counted)) return
  // Noted before the call, which nobody waits for: a reload in the same tab does not count again,
  // even if the call failed.
  tab.keep(counted, '1')
  void client.rpc('log_homeowner_link_open', { p_code })
}

async function sendRequest(client: PlainClient, tok: string, form: HTMLFormElement, company: Company): Promise<void> {
  const line = form.querySelector('.msg')
  say(line)
  // The cast is unchecked: the `name` attributes in formView have to match the keys of Wishes. A
  // renamed phone field would arrive as undefined, and its trim in requestOf would throw.
  const request = requestOf(Object.fromEntries(new FormData(form)) as unknown as Wishes, link.get('hm'))
  // Checked after trimming. A name of three spaces satisfies `required` in the browser, but is
  // empty here and stops the request.
  if (!request.customer_name || !request.email || !request.service) {
    return say(line, 'Please fill in your name, email, and what you need.', 'err')
  }
  const { data, error, status } = await client.rpc('submit_quote_request', { tok, p: request })
  // An answer that has no error but is empty counts as a failure too, and ends in one of the
  // messages below.
  if (data && !error) return thank(request.customer_name, company)
  // Without a status nobody answered.
  if (!status) say(line, "Couldn't send. Please try again.", 'err')
  else say(line, error?.message || 'Sorry, something went wrong. Please try again.', 'err')
}

function formView(company: Company): Markup {
  return html`${formHead(company)}
    <section class="panel">
      <h1>Request a quote</h1>
      <p class="muted">Tell us what you need and we'll get back to you.</p>
      <form class="asking">
        <div class="field"><label for="q-name" class="req">Your name</label>
          <input id="q-name" name="customer_name" autocomplete="name" maxlength="200" required></div>
        <div class="field"><label for="q-phone">Phone</label>
          <input id="q-phone" name="phone" type="tel" autocomplete="tel" maxlength="60"></div>
        <div class="field"><label for="q-email" class="req">Email</label>
          <input id="q-email" name="email" type="email" autocomplete="email" maxlength="254" required></div>
        <div class="field"><label for="q-address">Service address</label>
          <input id="q-address" name="address" autocomplete="street-address" maxlength="300" placeholder="Where the work is needed"></div>
        <div class="field"><label for="q-service" class="req">What do you need?</label>
          <input id="q-service" name="service" maxlength="300" required placeholder="e.g. Leaking water heater"></div>
        <div class="field"><label for="q-details">Details (optional)</label>
          <textarea id="q-details" name="details" rows="4" maxlength="4500" placeholder="Anything else that helps us quote — access, photos to follow…"></textarea></div>
        ${timeFields('When would you like the work done?')}
        <button class="btn big full">Send request</button>
        <p class="msg" role="status"></p>
      </form>
    </section>
    ${footer}`
}

function thank(name: string, company: Company): void {
  draw(
    content,
    html`<section class="panel thanks">
        <span aria-hidden="true">✓</span>
        <h1>Request sent!</h1>
        <p>${thanks(name, company, ' and will be in touch')}</p>
      </section>
      ${footer}`,
  )
  // The button stands at the end of a long form, so the much shorter thank-you could otherwise be
  // out of view.
  window.scrollTo(0, 0)
}
