import { html, type Markup } from '../core/html'
import { taxName } from './tax-name'

interface Sender {
  city?: string | null
  province?: string | null
  postal_code?: string | null
  country?: string | null
  gst_number?: string | null
}

/** How a business's papers and its customers' pages write where it is, and that it charges taxes. */
export const cityLine = ({ city, province, postal_code }: Sender) =>
  [city, province, postal_code].filter(Boolean).join(', ')

export const gstLine = (sender: Sender) => sender.gst_number && `${taxName('GST/HST #', sender)}: ${sender.gst_number}`

/** The lines that are there, one below the other; breaks within them stay. Nothing when none is. */
export function stacked(lines: (string | null | undefined)[]): Markup | false {
  const rows = lines.filter(Boolean).flatMap((line) => line!.split(/\r?\n/))
  return rows.length > 0 && html`${rows.map((row, at) => html`${at > 0 && html`<br>`}${row}`)}`
}
