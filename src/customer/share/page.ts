import { isSettled } from '../../business/owed'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { PlainClient } from '../../core/plain-client'
import { type Company, hideBrokenImages, warning, wear } from '../company'
import { content, link, openLink, showNotice } from '../link'
import { invoiceView, receiptView, type SharedInvoice, type SharedReceipt } from './document'
import { confirmPayment, pay } from './pay'

interface Shared {
  doc_type: string
  doc: SharedInvoice & SharedReceipt
  company: Company | null
}

const TEXTS = {
  invalid: 'This link is invalid.',
  notFound: 'Sorry, this document could not be found. The link may have expired.',
}

const CHANGED = 'This invoice was changed while you were reading it. Please look at it again before you pay.'

/** One document that a business shared, and the way to pay it when it is an invoice. */
export function openSharedDocument(): void {
  hideBrokenImages(content)
  // Whoever leaves the payment page by the browser's own button finds this page as it was left.
  window.addEventListener('pageshow', ({ persisted }) => persisted && showDocument())
  showDocument()
}

async function showDocument(isChanged = false): Promise<void> {
  clearTimeout(look)
  let received = false
  const opened = await openLink<Shared>(TEXTS, async (client, token) => {
    received = await confirmPayment(client, token)
    return client.rpc('shared_doc_public', { tok: token })
  })
  if (!opened) return
  const { client, token, found } = opened
  const { doc_type: type, doc, company } = found
  if (!doc || !['invoice', 'receipt'].includes(type)) return void showNotice(TEXTS.notFound)
  void client.rpc('shared_doc_viewed', { tok: token })
  wear(company ?? {})
  if (type === 'receipt') return draw(content, receiptView(doc, company ?? {}))
  const returned = link.get('paid') === '1'
  received ||= isSettled(doc)
  draw(content, html`${isChanged && warning(CHANGED)}${invoiceView(doc, company ?? {}, returned, received)}`)
  if (isChanged) window.scrollTo(0, 0)
  if (returned && !received) awaitPayment(client, token)
  $('pay')?.addEventListener('click', () => pay(client, token, doc, showDocument))
  await showFiles(client, token)
}

let look = 0

/** After so many seconds each the page looks again whether the money is there, from a bank perhaps days later: the last pause repeats. */
const PAUSES = [3, 5, 10, 20, 40, 60, 300]

function awaitPayment(client: PlainClient, token: string, [pause = 0, ...later] = PAUSES): void {
  look = window.setTimeout(async () => {
    const received = await confirmPayment(client, token)
    const { data } = await client.rpc('shared_doc_public', { tok: token })
    if (data && (received || isSettled((data as unknown as Shared).doc))) showDocument()
    else awaitPayment(client, token, later.length ? later : [pause])
  }, pause * 1000)
}

/** They come by addresses that are good for an hour. */
async function showFiles(client: PlainClient, token: string): Promise<void> {
  const place = $('files')
  if (!place) return
  const { data } = await client.invoke<{ files?: { name: string; address: string }[] }>('invoice-files', { token })
  const failure = html`<span class="muted">The files could not be loaded. Reload the page to see them.</span>`
  const links = data?.files?.map(
    ({ name, address }, at) =>
      html`${at > 0 && ' · '}<a href="${address}" target="_blank" rel="noopener">${name || 'file'}</a>`,
  )
  draw(place, links ? html`<b>Attachments:</b> ${links}` : failure)
}
