import { html, type Markup, theirs } from '../core/html'
import { taxName } from './tax-name'

interface Sender {
  city?: string | null
  province?: string | null
  postal_code?: string | null
  country?: string | null
  gst_number?: string | null
}

interface Coloured {
  accent_color?: string | null
  brand_color?: string | null
}

/** What a business's papers and its customers' pages are coloured in. */
export function colourOf({ accent_color, brand_color }: Coloured): string {
  const colour = accent_color ?? brand_color
  return colour && CSS.supports('color', colour) ? colour : '#2a9d8f'
}

/** How a business's papers and its customers' pages write where it is, and that it charges taxes. */
export const cityLine = ({ city, province, postal_code }: Sender) =>
  [city, province, postal_code].filter(Boolean).join(', ')

export const gstLine = (sender: Sender) =>
  Boolean(sender.gst_number) && html`${taxName('GST/HST #', sender)}: ${sender.gst_number}`

/** The lines that are there, one below the other; breaks within them stay. Nothing when none is. A text is somebody's own. */
export function stacked(lines: (string | Markup | null | undefined | false)[]): Markup | false {
  const there = lines.filter((line) => line !== false && line != null && line !== '')
  const rows = there.flatMap((line) => (typeof line === 'string' ? line.split(/\r?\n/).map(theirs) : line))
  return rows.length > 0 && html`${rows.map((row, at) => html`${at > 0 && html`<br>`}${row}`)}`
}
