import { lineText, type StoredLine } from '../../business/lines'
import { cityLine, gstLine, stacked } from '../../business/sender'
import type { SettingsRow } from '../../business/settings'
import { taxName } from '../../business/tax-name'
import { figure, invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'

export type Settings = Partial<SettingsRow>

/** Who sends the document: the business, or the platform while nothing is known of it. Never a mixture. */
export function senderOf(owner: string | null | undefined): Settings {
  const known = window.__clientSettings?.[owner ?? '']
  return known && Object.keys(known).length > 0 ? known : ((window.__settings ?? {}) as Settings)
}

/** Logo and name over the address; nothing at all when there is none of them. */
export function brandHeader(settings: Settings, address: Markup | false): Markup | false {
  const logo = settings.brand_logo_url || settings.logo_url
  const name = settings.business_name || settings.brand_name
  if (!logo && !name && !address) return false
  const align = ['center', 'right'].includes(settings.brand_logo_align ?? '') ? settings.brand_logo_align : 'left'
  return html`<div class="inv-from ${align}">${logo && html`<img src="${logo}" alt="${name || 'Logo'}" data-no-tr>`}${name && html`<b data-no-tr>${name}</b>`}${address}</div>`
}

/** What stands under the name: the business's tagline, where it is and how to reach it. Nothing when it says none of that. */
export function contactLines(settings: Settings): Markup | false {
  const { tagline, address, country, contact_phone, contact_email } = settings
  return stacked([tagline, address, cityLine(settings), country, contact_phone, contact_email, gstLine(settings)])
}

/** `taxes` is what the lines' taxes are called. */
export function itemTable(columns: [string, string], lines: StoredLine[] | null | undefined, taxes: string[]): Markup {
  const [heading, none] = columns
  return html`<table class="nocard">
    <thead><tr><th>${heading}</th><th class="num">Qty</th><th class="num">Rate</th><th>Tax</th><th class="num">Amount</th></tr></thead>
    <tbody>${lines?.length ? lines.map((line) => itemRow(line, taxes)) : html`<tr><td colspan="5">${none}</td></tr>`}</tbody>
  </table>`
}

function itemRow(line: StoredLine, taxes: string[]): Markup {
  const { name, detail } = lineText(line)
  return html`<tr>
    <td data-no-tr><b>${name}</b>${detail && html`<small>${detail}</small>`}</td>
    <td class="num">${figure(line.qty)}</td><td class="num">${invMoney(line.rate)}</td><td>${taxText(line, taxes)}</td><td class="num">${invMoney(line.amount)}</td>
  </tr>`
}

/** Which taxes a line carries; older lines say how much instead. */
function taxText({ gst, pst, tax }: StoredLine, [first, second]: string[]): string {
  if (gst === undefined && pst === undefined) return Number(tax) ? `${figure(Number(tax))}%` : '—'
  return [gst && first, pst && second].filter(Boolean).join('+') || '—'
}

/** What the lines call a tax. One that the document charges at 0% has no name there, though they are ticked for it. */
export function nameInLines(known: string, pct: number | null | undefined, settings: Settings): string {
  return pct === 0 ? '' : taxName(known.split(' (')[0]!, settings, pct ?? undefined)
}

interface Classified {
  category_line?: string | null
  trade_key?: string | null
  trade_service_id?: string | null
}

/** The kind of work: as it was called when the document went out, else as it is called now. */
export function categoryLine({ category_line, trade_key, trade_service_id }: Classified): string {
  const { workType } = WF
  try {
    return category_line || workType?.line?.(trade_key, trade_service_id) || ''
  } catch {
    return ''
  }
}

export const printButton = html`<button type="button" class="btn quiet" data-print><i data-ic=print></i>Print / Save PDF</button>`
