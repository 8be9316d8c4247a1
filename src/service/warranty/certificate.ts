/*
 * Gives a customer the certificate of a warranty, as a printed page or as an email. Both name the
 * business and share one block with customer, period, coverage and terms, so paper and mail don't
 * differ in what is promised. Printing is passed on with its text, while mailing first opens a
 * dialog for the address, sends from its save step and confirms with a toast.
 */
import { emailOf } from '../../business/customers/customers'
import { notifyEmail } from '../../business/messages'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { locale } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { coveragePeriod, type Warranty } from './warranty'

const giverOf = async ({ employer }: Warranty) => (await run('_bizName', employer)) || 'Your company'
/**
 * Worked out when the text is built, so a page left open overnight still issues with the current
 * day.
 */
const issued = () => `Issued ${new Date().toLocaleDateString(locale())}`

export async function warrCert(warranty: Warranty): Promise<void> {
  const { item, trade_key, trade_service_id } = warranty
  const giver = await giverOf(warranty)
  // The wording stored with the warranty wins. Otherwise it is derived from the trade, and where
  // neither gives one the line is dropped.
  const category = warranty.category_line || WF.workType?.line(trade_key, trade_service_id)
  const body =
    () => html`<div class="hdr"><div><h1 data-no-tr>${giver}</h1><p class="muted">Warranty Certificate</p></div>
      <div class="r">${issued()}</div></div>
    <p><b data-no-tr>${item || 'Covered work'}</b>${category && html`<br><span class="muted">${category}</span>`}</p>
    ${covered(warranty)}
    <p class="muted">To make a claim under this warranty, contact us and quote the covered item above.</p>
    <div class="sign"><div>Authorized by ${giver}</div><div>Customer acknowledgement</div></div>`
  await run('_printForOthers', 'Warranty Certificate', body)
}

export async function warrCertEmail(warranty: Warranty): Promise<void> {
  const { item, customer_name } = warranty
  // A failed lookup of the address just leaves the field empty to be typed. Without the catch it
  // would fail the pair, and the dialog wouldn't open.
  const [giver, address] = await Promise.all([giverOf(warranty), emailOf(warranty, warranty.employer).catch(() => '')])
  // Filled while saving, because the toast names the address after the dialog has closed.
  let recipient = ''
  const sent = await openDialog({
    title: '📧 Email warranty certificate',
    note: `Send ${customer_name || 'the customer'} their certificate for ${item || 'the work'}.`,
    okText: 'Send',
    fields: [{ name: 'to', label: 'Customer email', type: 'email', required: true, value: address }],
    async save({ to }) {
      recipient = to.trim()
      const { ok, error } = await notifyEmail(recipient, `${giver} — warranty certificate`, () =>
        certEmailHtml(warranty, giver),
      )
      if (!ok) return `Couldn't send: ${error ? explain(error) : 'check your email setup in Settings.'}`
    },
  })
  if (sent) toast(`✓ Certificate emailed to ${recipient}`)
}

function certEmailHtml(warranty: Warranty, giver: string): Markup {
  return html`<p>Warranty certificate</p>
    <h2 data-no-tr>${warranty.item || 'Covered work'}</h2>
    ${covered(warranty)}
    <p>To make a claim under this warranty, reply to this email or contact us and quote the covered item above.</p>
    <p class="muted">${issued()} by ${giver}</p>`
}

/** What the certificate says on paper and in a mail. */
function covered(warranty: Warranty): Markup {
  const { customer_name, coverage, terms } = warranty
  // An empty text takes its heading along. pre-line keeps the line breaks from the form, so a
  // coverage entered on two lines prints on two.
  const text = (title: string, words: string | null) =>
    words && html`<h2>${title}</h2><p style="white-space:pre-line" data-no-tr>${words}</p>`
  return html`<table><tbody>${customer_name && html`<tr><th>Customer</th><td data-no-tr>${customer_name}</td></tr>`}
      <tr><th>Coverage period</th><td>${coveragePeriod(warranty)}</td></tr></tbody></table>
    ${text('What this warranty covers', coverage)}${text('Terms & exclusions', terms)}`
}
