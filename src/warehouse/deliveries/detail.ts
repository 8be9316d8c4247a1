/*
 * Draws the panel with the details of one run: the heading and facts, the lines, and the buttons
 * for what can follow. It holds no data of its own; the run comes in from the view in runs.ts,
 * which also answers the data-do names written here. The panel's data-id remembers which run was
 * drawn last, and that decides whether the lines are drawn afresh or row by row around a field in
 * use.
 */
import { figure, fmtDate } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { redrawRow } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { type Delivery, type DeliveryItem, destination, statusPill } from './delivery'

/**
 * The way forward before the goods leave. A status that is missing here gets no such button; a run
 * that is out is finished through the proof instead.
 */
const STEPS: Record<string, [label: string, to: string]> = {
  pending: ['Start picking →', 'picking'],
  picking: ['Mark packed →', 'packed'],
  packed: ['🚚 Dispatch (issue stock) →', 'out_for_delivery'],
}

/** Shows one run with its lines and what can be done next, or none. */
export function drawDetail(run: Delivery | undefined): void {
  const panel = $('del-run')!
  // Has to be compared before data-id is overwritten two lines below, or each run would pass for
  // the one shown already.
  const isSame = panel.dataset.id === run?.id
  panel.hidden = !run
  panel.dataset.id = run?.id ?? ''
  // Without a run the panel is just hidden and its id emptied, so the next run counts as a new one
  // and gets all its lines drawn.
  if (!run) return
  draw($('del-about'), about(run))
  drawLines(run, isSame)
  draw($('del-acts'), actions(run))
}

/**
 * The heading takes tabindex -1 so that opening a run can put the focus on it. The warning at the
 * end needs both a dispatch and a failed or cancelled run: before dispatch no stock was issued.
 */
function about(run: Delivery): Markup {
  const { ref, status, source, driver, proof_required, dispatched_at, delivered_at, notes, proof_note } = run
  return html`<h2 id="del-title" tabindex="-1">${ref || 'Delivery'} ${statusPill(status)}</h2>
    <p class="note"><span data-no-tr>${pictured(destination(run))}</span> · from <b>${source || '—'}</b>${driver && html` · driver ${theirs(driver)}`} · proof: ${proof_required}
      ${dispatched_at && ` · dispatched ${fmtDate(dispatched_at)}`}
      ${delivered_at && ` · ${status === 'delivered' ? 'delivered' : 'failed'} ${fmtDate(delivered_at)}`}</p>
    ${notes && html`<p class="note" data-no-tr>${notes}</p>`}
    ${proof_note && html`<p class="note"><b>Left by the driver:</b> ${proof_note}</p>`}
    ${dispatched_at && (status === 'failed' || status === 'cancelled') && stillIssued(run)}`
}

function stillIssued({ status, failed_reason, source, dest_type }: Delivery): Markup {
  // Goods for a job also put their cost on it, so the way back differs: a return from the job for
  // these, a receipt or adjustment for a customer's.
  const toJob = dest_type !== 'customer'
  return html`<p class="msg err"><span><b>Action needed unless you've already recorded it: these goods are still counted as issued.</b>
    ${status === 'failed' && failed_reason && `Reason given: ${failed_reason}. `}They left ${source || 'the warehouse'}'s stock at dispatch${toJob && ' and their cost is on the job'}. Nothing is put back automatically. When you know where the goods physically are, record it under Warehouse → Record movement:
    ${
      toJob
        ? html`<b>Return from job</b> puts the stock back and takes the cost off the job.`
        : html`<b>Receive</b> or <b>Adjust</b> at the location they came back to.`
    }</span></p>`
}

/** What somebody is typing stays: the line before it may just have been saved. */
function drawLines({ status, dispatched_at, items }: Delivery, isSame: boolean): void {
  const body = $('del-lines')!
  // The time of dispatch is checked besides the status, so lines whose stock has been issued stay
  // fixed whatever the status says.
  const canChange = !dispatched_at && ['pending', 'picking', 'packed'].includes(status)
  if (!isSame) {
    draw(body, html`${items.map((item) => line(item, canChange))}`)
    return
  }
  // A field that is being saved is disabled by change in runs.ts and doesn't match here, so its
  // own row is redrawn with the stored value.
  const field = body.querySelector<HTMLInputElement>('input[data-do=pick]:enabled:focus')
  // The default value is the count the row was drawn with. If 0 was drawn and 7 is typed, the row
  // is left alone; a field that merely has the focus is redrawn like the others.
  const typing = field && field.value !== field.defaultValue && field.closest('tr')!.dataset.id
  for (const item of items) if (item.id !== typing) redrawRow(body, item.id, line(item, canChange))
}

function line(item: DeliveryItem, canChange: boolean): Markup {
  const { id, material, qty, picked, packed, short_from_qty, short_reason } = item
  const count = item.picked_qty ?? 0
  // Shipping short needs a count between the two ends: 7 of 10 offers it, 0 of 10 and 10 of 10
  // don't.
  const isShort = count > 0 && count < qty
  const counted = canChange
    ? html`<div class="picked"><input inputmode="decimal" value="${count}" data-do="pick" aria-label="Picked count for ${material}"> <span>of ${figure(qty)}</span>
      ${isShort && html`<button type="button" class="mini" data-do="short" aria-label="Ship short: ${material}">Ship short</button>`}</div>`
    : html`<b class="${picked ? 'more' : 'part'}">${figure(count)} / ${figure(qty)}</b>`
  // The row's data-id and the data-do of its controls are how runs.ts finds the line to change and
  // gives the focus back after a redraw.
  return html`<tr data-id="${id}"><td><b>${material}</b></td>
    <td class="x" data-label="Ordered">${figure(qty)}${short_from_qty != null && html`<small> shipped short from ${figure(short_from_qty)}${short_reason && `: ${short_reason}`}</small>`}</td>
    <td data-label="Picked">${counted}</td>
    <td class="x" data-label="Packed"><label class="tick"><input type="checkbox" data-do="pack" aria-label="Packed: ${material}"${packed && html` checked`}${!canChange && html` disabled`}></label></td></tr>`
}

function actions({ status, has_photo, has_signature }: Delivery): Markup {
  // The empty list leaves label and to undefined, and with them the button below is left out.
  const [label, to] = STEPS[status] ?? []
  return html`
    ${status !== 'delivered' && status !== 'cancelled' && html`<button type="button" class="btn quiet danger" data-do="step" data-to="cancelled">Cancel</button>`}
    <button type="button" class="btn quiet" data-do="print"><i data-ic=doc></i>Open record</button>
    ${status === 'delivered' && (has_photo || has_signature) && html`<button type="button" class="btn quiet" data-do="proof">View proof</button>`}
    ${label && html`<button type="button" class="btn" data-do="step" data-to="${to}">${pictured(label)}</button>`}
    ${status === 'out_for_delivery' && html`<button type="button" class="btn" data-do="deliver"><i data-ic=check></i>Mark delivered</button>`}`
}
