/*
 * Builds the markup of the drivers' page from a delivery: runCard for the list and runView for one
 * opened run. The run's status decides nearly everything in runView: whether lines can be changed,
 * whether the map shows and which buttons stepsOf offers. Nothing here calls the backend; the
 * buttons only carry data-do, data-id and data-to, which the runs' view answers. countOf is also
 * used after each pick to redraw a single count.
 */
import { dateFormat, figure, readDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { type Delivery, type DeliveryItem, destination, statusPill } from '../deliveries/delivery'
import { mapCard } from './map'

/** Until the truck leaves, its lines can change. */
const LOADING = ['pending', 'picking', 'packed']

const DISPATCH = html`<i data-ic=truck></i><span class="pic">🔒 </span>Lock, pack &amp; dispatch truck →`

const days = dateFormat({ month: 'short', day: 'numeric' })

function day(value: string | null): string {
  const date = readDate(value)
  return date ? days.format(date) : ''
}

export function runCard(run: Delivery, isActive: boolean): Markup {
  const { id, ref, status, source, items } = run
  const count = `${items.length} ${items.length === 1 ? 'item' : 'items'}`
  // Counts lines and not pieces: three lines of which one is marked picked read "1/3 picked",
  // whatever their quantities.
  const picked = isActive ? ` · ${items.filter((item) => item.picked).length}/${items.length} picked` : ''
  return html`<li><button type="button" class="panel" data-do="open" data-id="${id}">
    <span class="name"><b>${ref || 'Delivery'}</b>${statusPill(status)}</span>
    <span data-no-tr>${pictured(destination(run))}</span>
    <small>from <span>${source || '—'}</span> · ${count}${picked}</small>
    <small>${items.map(({ material, qty }) => `${material} ×${figure(qty)}`).join(', ')}</small>
  </button></li>`
}

export function runView(run: Delivery): Markup {
  const { ref, status, source, proof_required, dispatched_at, delivered_at, failed_reason, items } = run
  const loading = LOADING.includes(status)
  const sent = dispatched_at && ` · dispatched ${day(dispatched_at)}`
  // delivered_at also dates the end of a run that failed, so the word in front of the day comes
  // from the status.
  const ended = delivered_at && ` · ${status === 'delivered' ? 'delivered' : 'failed'} ${day(delivered_at)}`
  return html`<button type="button" class="cat-back" data-do="back">← Back</button>
    <h2 class="name"><span>${ref || 'Delivery'}</span>${statusPill(status)}</h2>
    <p data-no-tr>${pictured(destination(run))}</p>
    <p class="muted">from <b>${source || '—'}</b> · proof: ${proof_required || 'photo'}${sent}${ended}</p>
    ${status === 'failed' && failed_reason && html`<p class="msg err"><b><span class="pic">🚩 </span>Failed:</b> ${failed_reason}</p>`}
    ${status === 'out_for_delivery' && mapCard(run)}
    ${loading && html`<button type="button" class="btn full ${status !== 'picking' && 'quiet'}" data-do="scan">${pictured('📷 Scan to pick')}</button>`}
    <ul class="panel manifest">${items.map(loading ? openLine : loadedLine)}</ul>
    <p class="msg" id="dv-msg" role="status"></p>
    <div class="steps">${stepsOf(status)}</div>`
}

/**
 * With qty 2, a count of 2 or 3 is full and 1 is not. A missing count is 0, and a line with qty 0
 * is never full.
 */
const isFull = ({ qty, picked_qty }: DeliveryItem) => qty > 0 && Number(picked_qty ?? 0) >= qty

export function countOf(item: DeliveryItem): Markup {
  return html`<b class="${isFull(item) ? 'full-count' : 'open-count'}">${figure(item.picked_qty ?? 0)} / ${figure(item.qty)}</b>`
}

/**
 * Picking finds this row by its data-id and redraws only what is in .count, so the buttons under
 * the driver's thumb stay the same elements. Renaming either here would leave the old number on
 * show after a pick.
 */
function openLine(item: DeliveryItem): Markup {
  const { id, material, barcode, packed } = item
  return html`<li data-id="${id}">
    <div><b>${material}</b>${barcode && html`<small>${barcode}</small>`}</div>
    <button type="button" class="btn quiet icon-only" data-do="less" aria-label="Reduce the picked quantity">−</button>
    <span class="count">${countOf(item)}</span>
    <button type="button" class="btn quiet icon-only" data-do="more" aria-label="Increase the picked quantity"><i data-ic=add></i></button>
    <label class="tick"><input type="checkbox" data-do="pack"${packed && html` checked`}> Packed</label>
  </li>`
}

/**
 * Without buttons or data-id, as the counts are settled once the truck is out. A line with 1 of 2
 * picked reads "short".
 */
function loadedLine(item: DeliveryItem): Markup {
  return html`<li><div><b>${item.material}</b></div><span class="count">${countOf(item)}</span>
    <span>${isFull(item) ? '✓ loaded' : '⚠ short'}</span></li>`
}

/**
 * One step forward at a time: pending, picking, packed, out_for_delivery. data-to holds the status
 * that the press asks for. On the road the run ends in one of two ways, and a finished run gets
 * false, so no buttons.
 */
function stepsOf(status: string): Markup | false {
  const next = (to: string, label: string | Markup, look = '') =>
    html`<button type="button" class="btn full ${look}" data-do="step" data-to="${to}">${label}</button>`
  if (status === 'pending') return next('picking', 'Start picking →')
  if (status === 'picking') return next('packed', 'Mark packed →', 'quiet')
  if (status === 'packed') return next('out_for_delivery', DISPATCH)
  if (status !== 'out_for_delivery') return false
  return html`<button type="button" class="btn full" data-do="deliver">${pictured('✅ Confirm drop-off')}</button>
    <button type="button" class="btn full danger" data-do="fail">${pictured('🚩 Flag fail')}</button>`
}
