import { documentDate } from '../business/document-date'
import { setCurrency } from '../business/locale/currency-sign'
import { cityLine, colourOf, gstLine, stacked } from '../business/sender'
import { html, type Markup } from '../core/html'

/** A business as its customers see it. */
export interface Company {
  accent_color?: string | null
  logo_url?: string | null
  business_name?: string | null
  address?: string | null
  city?: string | null
  province?: string | null
  postal_code?: string | null
  country?: string | null
  currency?: string | null
  gst_number?: string | null
  contact_phone?: string | null
  contact_email?: string | null
  date_format?: string | null
}

let dateFormat: Company['date_format']

export const footer = html`<footer>Powered by Wrenfold</footer>`

/** Gives the page the business's colour and currency. */
export function wear(company: Company): void {
  setCurrency(company.currency)
  dateFormat = company.date_format
  for (const name of ['--accent', '--ic']) document.documentElement.style.setProperty(name, colourOf(company))
}

/** Who sent the document: logo, name and address. */
export function companyBlock(company: Company): Markup {
  const { address, country, contact_phone, contact_email } = company
  const contact = stacked([address, cityLine(company), country, gstLine(company), contact_phone, contact_email])
  return html`<div class="inv-from">${logo(company)}<b data-no-tr>${company.business_name}</b>${contact}</div>`
}

/** A logo that can't be loaded leaves no gap: pages listen for that with `hideBrokenImages`. */
export function logo({ logo_url, business_name }: Company): Markup | false {
  return Boolean(logo_url) && html`<img src="${logo_url}" alt="${business_name || 'Logo'}">`
}

export function hideBrokenImages(root: HTMLElement): void {
  root.addEventListener('error', ({ target }) => target instanceof HTMLImageElement && (target.hidden = true), true)
}

/** A day as the business writes it, whatever the language of the customer's browser. */
export function dayText(date: string | null | undefined): string {
  return documentDate(date, dateFormat)
}

/** Why an answer or a payment wasn't taken: what it was given to says something else by now. */
export const warning = (text: string) => html`<p class="msg warn returned" role="alert">${text}</p>`
