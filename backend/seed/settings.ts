/*
 * Writes the `client_settings` rows of the demo's two firms in one insert, and offers the helpers
 * that shape document numbers and link keys. The ids come from `world`, so the rows join whatever
 * else hangs on the same firms without a lookup. The counters in `NEXT` go into the main firm's
 * row and have to stay above the numbers of its seeded documents.
 */
import type { Connection } from '../database'
import { insert } from './insert'
import { firm, idOf, secondFirm } from './world'

/** The next numbers of the firm's documents; its newest ones lie just below. */
const NEXT = { invoice: 472, estimate: 209 }

/**
 * Pads to six digits: `numbered('INV', 468)` gives `INV-000468`, and a longer number is left
 * whole. The dash is added here, so the prefix comes without one, unlike `invoice_prefix` below,
 * which holds `INV-` with its dash.
 */
export const numbered = (prefix: string, number: number | string) => `${prefix}-${String(number).padStart(6, '0')}`

/** A key as customers' links carry it. */
export const tokenOf = (name: string) => idOf(`${name} link`).replaceAll('-', '')

export async function settings(connection: Connection): Promise<void> {
  // `known` in `world` reaches invoice 470 and estimate 203, so the next numbers 472 and 209 clash
  // with neither. The intake token hashes a fixed word, so the link stays the same each time the
  // demo is seeded.
  await insert(connection, 'client_settings', [
    {
      client_id: firm,
      industry_pack: 'trade',
      trade_mode: 'gc',
      primary_trade: 'Plumber',
      business_name: 'Bow & Elbow Plumbing and Heating',
      tagline: 'Water where you want it, heat when you need it',
      address: '4412 Manchester Road SE',
      city: 'Calgary',
      province: 'Alberta',
      postal_code: 'T2G 4B7',
      country: 'Canada',
      currency: 'CAD',
      contact_email: 'office@bowandelbow.example',
      contact_phone: '(403) 555-0100',
      gst_number: '123456789 RT0001',
      gst_rate: 5,
      pst_rate: 0,
      default_tax_pct: 5,
      accent_color: '#2a9d8f',
      pay_instructions: 'E-transfer to pay@bowandelbow.example, or a cheque to Bow & Elbow Plumbing and Heating.',
      invoice_prefix: 'INV-',
      next_invoice_no: NEXT.invoice,
      estimate_prefix: 'EST-',
      next_estimate_no: NEXT.estimate,
      default_terms: 'Net 15',
      default_notes: 'Thanks for having us. Workmanship is covered for one year.',
      default_tc:
        'Prices hold for 30 days. Work beyond this scope is agreed in writing first. Two percent a month on overdue accounts.',
      date_format: 'YYYY-MM-DD',
      payment_terms: [
        { label: 'Net 15', days: 15 },
        { label: 'Net 30', days: 30 },
      ],
      reminders_enabled: true,
      reminder_days: 7,
      worker_can_invoice: true,
      mileage_rate: 0.72,
      geofence_radius_m: 300,
      auto_lunch: true,
      ot_enabled: true,
      default_labor_markup: 2.9,
      intake_token: tokenOf('intake'),
      stripe_account_id: 'acct_bowandelbow',
      stripe_charges_enabled: true,
      referral_code: 'BOWELBOW',
      allow_worker_referrals: true,
      marketplace_country: 'Canada',
      marketplace_region: 'Alberta',
      marketplace_city: 'Calgary',
      marketplace_cities: ['Calgary', 'Airdrie', 'Cochrane'],
      marketplace_trades: ['plumbing', 'hvac'],
      service_areas: ['Calgary', 'Airdrie', 'Cochrane', 'Okotoks'],
    },
    {
      client_id: secondFirm,
      industry_pack: 'trade',
      business_name: 'Elbow Valley Tool Rental',
      city: 'Calgary',
      province: 'Alberta',
      country: 'Canada',
      currency: 'CAD',
      gst_number: '234567891 RT0001',
      next_invoice_no: 4,
    },
  ])
}
