/*
 * Turns a photographed receipt into a cost request for a job. The photo is scaled twice, the
 * larger picture is read by the ai-assist function, and what it finds fills a form that people
 * correct before sending. A price check against earlier purchases runs beside the form and never
 * holds it up. The id of a request whose answer got lost outlives the dialog, so that entering the
 * same again sends the same id.
 */
import type { Bill, BillLine } from '../../business/ai/bill'
import { aiPicture } from '../../business/ai/picture'
import { offerJobs } from '../../business/jobs/choices'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { pickPhotos } from '../../core/device/photos'
import { explain, isConnectionLost } from '../../core/failure'
import { money } from '../../core/format'
import { callFunction } from '../../core/functions'
import { draw, html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'

interface Checked {
  description: string | null
  unit_price: number | null
  last_cost: number | null
  known_as: string | null
  status: string
  pct: number | null
}

/** Reads a photographed receipt and asks for its cost to be put on a job. Answers whether that was sent: it may be stored without an answer. */
export async function scanReceipt(business: string): Promise<boolean> {
  // Without a picked file nothing was sent, so the caller hears false.
  const [file] = await pickPhotos({ multiple: false })
  if (!file) return false
  const reading = showModal(html`<section class="dlg">
    <h2>Reading the receipt…</h2>
    <p class="note" role="status">Extracting vendor &amp; total — a few seconds.</p>
  </section>`)
  // The larger picture is for reading. The one of 900 is shown and sent along with the request,
  // and the larger one stands in if the smaller can't be made.
  const large = await pictureOf(file, 1600)
  // The note is closed by finally, so it also goes away when the reading fails.
  const [bill, small] = await Promise.all([large ? readBill(large) : {}, pictureOf(file, 900)]).finally(() =>
    reading.close(),
  )
  return review(bill, small ?? large, business)
}

/**
 * A picture that can't be made becomes null instead of an error: the form then opens empty and
 * without an image.
 */
const pictureOf = (file: File, longest: number) =>
  aiPicture(file, longest).then(
    ({ dataUrl }) => dataUrl,
    () => null,
  )

/** What the photo says. Where it can't be read, people type it. */
async function readBill(image: string): Promise<Bill & { notice?: string }> {
  const { answer } = await callFunction('ai-assist', { task: 'extract_invoice', image, mime: 'image/jpeg' })
  return answer?.ok && answer.data ? { ...answer.data, notice: answer.notice } : {}
}

/** What was sent last and not answered: scanned again and entered alike, it is the same request. */
let unanswered = { id: '', content: '' }

/**
 * Resolves once, either when the request was saved or when the dialog closes. Fields the reading
 * did not find are left for people to fill in.
 */
function review(bill: Bill & { notice?: string }, photo: string | null, business: string): Promise<boolean> {
  const dialog = showModal(html`<section class="dlg receipt">
    <h2>Receipt → cost request</h2>
    <p class="note">Check the details, pick the job, and it lands in the Costing queue for approval.</p>
    ${bill.notice && html`<p class="msg warn">${bill.notice}</p>`}
    ${photo && html`<img src="${photo}" alt="Receipt">`}
    <div id="wh-prices"></div>
    <div class="field"><label for="wh-rc-vendor">Vendor</label><input id="wh-rc-vendor" value="${bill.vendor}" placeholder="Supplier" autocomplete="off"></div>
    <div class="field"><label for="wh-rc-amount">Amount</label><input id="wh-rc-amount" value="${bill.total ?? bill.subtotal}" placeholder="0.00" inputmode="decimal"></div>
    <div class="field"><label for="wh-rc-job">Job</label><select id="wh-rc-job"></select></div>
    <div class="field"><label for="wh-rc-note">Note (optional)</label><input id="wh-rc-note" placeholder="PO / invoice #" autocomplete="off"></div>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn" data-create>Create cost request</button></footer>
  </section>`)
  // The dialog closes on Escape or a similar request, but not on a click beside it, which would
  // lose what was typed.
  dialog.setAttribute('closedby', 'closerequest')
  const jobs = { none: '— pick a job —', ended: 'Closed jobs' }
  offerJobs(dialog.querySelector<HTMLSelectElement>('#wh-rc-job'), business, jobs).catch(console.warn)
  void checkPrices(dialog.querySelector('#wh-prices')!, bill.line_items ?? [])
  const value = (name: string) => dialog.querySelector<HTMLInputElement>(`#wh-rc-${name}`)!.value.trim()
  // Made once for the dialog, so pressing the button again after a failure repeats the id.
  let id = uuid()
  let isSent = false
  const create = async (): Promise<boolean> => {
    const line = dialog.querySelector('footer > .msg')
    const refuse = (fault: string) => {
      say(line, fault, 'err')
      return false
    }
    if (!hasGoodNumbers(dialog)) return false
    // An empty field gives 0 and text that is no number gives NaN; neither is greater than 0, so
    // both are refused below.
    const amount = Number(value('amount'))
    if (!value('job')) return refuse('Pick a job.')
    if (!(amount > 0)) return refuse('Enter the amount.')
    say(line, 'Saving…')
    const entered = {
      p_job: value('job'),
      p_amount: amount,
      p_vendor: value('vendor') || null,
      p_note: value('note') || null,
    }
    // The photo is left out of the comparison: a second photo of the same receipt differs, while
    // job, amount, vendor and note are alike.
    const content = JSON.stringify(entered)
    if (unanswered.content === content) id = unanswered.id
    // Is noted before the call, as nothing can be noted reliably once the connection is gone.
    unanswered = { id, content }
    isSent = true
    const { error } = await supa.rpc('request_receipt_cost', { ...entered, p_receipt: photo, p_id: id })
    // Any answer, also a refusal, settles the request. Only a lost connection leaves it open,
    // because it may have been stored all the same.
    if (!error || !isConnectionLost(error.message)) unanswered = { id: '', content: '' }
    return error ? refuse(`Couldn't save: ${explain(error.message)}`) : true
  }
  return new Promise((resolve) => {
    const button = dialog.querySelector<HTMLElement>('[data-create]')!
    button.addEventListener('click', async () => {
      if (!(await busy(button, create))) return
      resolve(true)
      dialog.close()
    })
    // Closing after a failed attempt still answers true if something was sent, so that the caller
    // loads the list again. After saving, the promise is already settled and this does nothing.
    dialog.addEventListener('close', () => resolve(isSent))
  })
}

/** Shows beside the form what the business paid for the same before. */
async function checkPrices(place: Element, lines: BillLine[]): Promise<void> {
  if (lines.length === 0) return
  draw(place, html`<p class="note">Checking prices against your history…</p>`)
  // An error is not reported: without data there are no rows, and the note is simply taken away
  // again.
  const { data } = await supa.rpc('receipt_price_check', { p_lines: lines })
  const rows: Checked[] = data ?? []
  if (rows.length === 0) return place.replaceChildren()
  draw(
    place,
    html`<h3>${headingOf(rows)}</h3>
      <table><thead><tr><th>Item</th><th class="num">On receipt</th><th class="num">Last / known</th><td></td></tr></thead>
      <tbody>${rows.map(
        (row) => html`<tr><td data-no-tr>${row.description || '—'}</td>
          <td class="num">${row.unit_price == null ? '—' : money(row.unit_price)}</td>
          <td class="num">${row.last_cost == null ? row.known_as || '—' : money(row.last_cost)}</td>
          <td>${markOf(row)}</td></tr>`,
      )}</tbody></table>`,
  )
}

/**
 * Price increases come before parts missing from the catalog. Two rows 'up' and one 'catalog_gap'
 * give “⚠ 2 price increases vs your history · 1 part not in your catalog”.
 */
function headingOf(rows: Checked[]): string {
  const count = (status: string, what: string) => {
    const { length } = rows.filter((row) => row.status === status)
    // Gives 0 when there are none, which the conditions below take as false.
    return length && `${length} ${what}${length > 1 ? 's' : ''}`
  }
  const [raised, missing] = [count('up', 'price increase'), count('catalog_gap', 'part')]
  if (raised) return `⚠ ${raised} vs your history${missing ? ` · ${missing} not in your catalog` : ''}`
  if (missing) return `🆕 ${count('catalog_gap', 'known part')} not in your catalog yet`
  return 'Line-item price check — all in line with history'
}

function markOf({ status, pct }: Checked): Markup {
  if (status === 'up') return html`<span class="pill unpaid">+${pct}%</span>`
  // The arrow already says that the price fell, so -12 is shown as 12%.
  if (status === 'down') return html`<span class="pill paid">⬇ ${Math.abs(pct ?? 0)}%</span>`
  if (status === 'ok' || status === 'matched') return html`<span class="more">✓</span>`
  if (status === 'catalog_gap') return html`<span class="pill sent"><span class="pic">🆕 </span>known part</span>`
  return html`new`
}
