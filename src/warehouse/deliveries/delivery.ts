/*
 * Describes a delivery and its lines as the rest of the folder passes them around, and holds what
 * depends on the status alone. The list and the details share its pill and destination text, and a
 * change of status goes to the store through advance.
 */
import { supa } from '../../core/client'
import { html, type Markup } from '../../core/html'

export interface DeliveryItem {
  id: string
  material: string
  qty: number
  /**
   * Null until something was counted; the details show that as 0.
   */
  picked_qty: number | null
  picked: boolean
  packed: boolean
  /**
   * The quantity ordered before the line was shipped short. By then qty holds the smaller one,
   * such as 7 with 10 here.
   */
  short_from_qty: number | null
  short_reason: string | null
  barcode: string | null
}

/** Goods on their way to a job site or a customer. */
export interface Delivery {
  id: string
  ref: string | null
  status: string
  dest_type: string
  job: string | null
  customer: string | null
  address: string | null
  dest_lat: number | null
  dest_lng: number | null
  source: string | null
  driver: string | null
  proof_required: string | null
  notes: string | null
  /**
   * Once this is set, the lines can no longer be changed in the details.
   */
  dispatched_at: string | null
  delivered_at: string | null
  failed_reason: string | null
  /** What the driver wrote down at the door. */
  proof_note: string | null
  /**
   * The list carries just these two flags. The pictures themselves are fetched when somebody asks
   * to see the proof.
   */
  has_photo: boolean
  has_signature: boolean
  items: DeliveryItem[]
}

/**
 * Cancelled runs are in neither group, so they show under neither chip of the list and don't count
 * in the badge.
 */
export const ACTIVE = ['pending', 'picking', 'packed', 'out_for_delivery']
export const DONE = ['delivered', 'failed']

const PILLS: Record<string, [pill: string, sign: string]> = {
  pending: ['unpaid', '⏳'],
  picking: ['sent', '🧺'],
  packed: ['unpaid', '📦'],
  out_for_delivery: ['paid', '🚚'],
  delivered: ['paid', '✅'],
  failed: ['overdue', '🚩'],
  cancelled: ['draft', '✕'],
}

export function statusPill(status: string): Markup {
  // Each status needs its entry in PILLS: without one this line throws and the row can't be drawn.
  const [pill, sign] = PILLS[status]!
  return html`<span class="pill ${pill}"><span class="pic">${sign} </span>${status.replaceAll('_', ' ')}</span>`
}

/**
 * The address is added for customers alone; a job site goes by the name of the job.
 */
export function destination({ dest_type, customer, job, address }: Delivery): string {
  if (dest_type !== 'customer') return `📍 ${job || 'Job site'}`
  return `👤 ${customer || 'Customer'}${address ? ` · ${address}` : ''}`
}

/** Takes a run to its next status. Says what went wrong. */
export async function advance(id: string, status: string): Promise<string | undefined> {
  const { error } = await supa.rpc('set_delivery_status', { p_id: id, p_status: status })
  return error?.message
}
