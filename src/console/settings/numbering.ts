import { ccyForCountry, countryOptions, hasOneTax } from '../../business/locale/countries'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { textIn } from '../../core/controls'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import { showCountry, showFirstRate, showIn } from '../company/profile'
import { settingsForm, trimmed } from './form'

const wholeNumber = (text: string) => Math.max(1, Math.floor(Number(text)) || 1)
/** An empty one is what the province asks for. */
const percentage = (text: string) => (text.trim() ? Number(text) || 0 : null)

/** How documents are numbered, and what a new one begins with. */
export const numbering = settingsForm({
  form: 'pref-form',
  message: 'pref-msg',
  settings: [
    { column: 'invoice_prefix', field: 'pref-inv-prefix', usual: 'INV-', stored: trimmed },
    { column: 'next_invoice_no', field: 'pref-inv-next', usual: 1, stored: wholeNumber },
    { column: 'estimate_prefix', field: 'pref-est-prefix', usual: 'EST-', stored: trimmed },
    { column: 'next_estimate_no', field: 'pref-est-next', usual: 1, stored: wholeNumber },
    // The first tax of the company profile: what a business charges has one answer.
    { column: 'gst_rate', field: 'pref-tax', usual: (settings) => salesTax(settings).gst, stored: percentage },
    { column: 'default_terms', field: 'pref-terms', usual: 'Due on receipt' },
    { column: 'country', field: 'pref-currency', usual: 'Canada' },
    { column: 'trade_mode', field: 'pref-trademode', usual: 'single' },
    { column: 'primary_trade', field: 'pref-primarytrade' },
    { column: 'date_format', field: 'pref-dateformat', usual: 'YYYY-MM-DD' },
    { column: 'default_notes', field: 'pref-notes', usual: 'Thanks for your business.', stored: trimmed },
    { column: 'default_tc', field: 'pref-tc' },
  ],
  complete: ({ country, gst_rate, trade_mode, primary_trade }, business) => ({
    ...(gst_rate !== undefined && { default_tax_pct: gst_rate }),
    // What the form shows holds from now on, also where nobody chose it.
    ...(!settingsOf(business).date_format && { date_format: textIn('pref-dateformat') }),
    ...(!settingsOf(business).trade_mode && textIn('pref-primarytrade') && { trade_mode: textIn('pref-trademode') }),
    ...(country && { currency: ccyForCountry(country), ...secondRateAfterMove(settingsOf(business).country, country) }),
    ...((trade_mode || primary_trade) && textIn('pref-trademode') === 'gc' && { primary_trade: null }),
  }),
  saved({ country, currency, gst_rate, next_invoice_no, next_estimate_no }, now, business) {
    if (gst_rate !== undefined) showFirstRate(gst_rate)
    if (country && currency) {
      showCountry(country)
      showIn(currency, business)
    }
    const isTaken = [
      [next_invoice_no, now.next_invoice_no],
      [next_estimate_no, now.next_estimate_no],
    ].some(([wanted, next]) => wanted && next && wanted < next)
    return `Preferences saved ✓${isTaken ? ' Lower numbers were given out before, so numbering goes on as shown.' : ''}`
  },
})

/** A country with one tax has no second rate; back from there it follows from the place, as if nobody had set it. */
function secondRateAfterMove(from: string | null | undefined, to: string) {
  if (hasOneTax(to)) return { pst_rate: 0 }
  return hasOneTax(from) ? { pst_rate: null } : {}
}

/** Offers the countries and trades, once. */
export async function offerChoices(): Promise<void> {
  const country = $<HTMLSelectElement>('pref-currency')!
  // Drawn again they would forget what is chosen.
  if (country.options.length) return
  draw(country, countryOptions())
  draw($('pref-primarytrade'), html`${await run('tradeOptions')}`)
}
