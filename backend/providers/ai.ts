import { today10 } from '../../src/core/format'

/** What kind of text a field holds. */
export type DraftTask = 'draft_pro' | 'draft_flha' | 'draft_daily_log' | 'draft_change_order'

export interface ReadBill {
  vendor: string
  invoice_no: string
  date: string
  subtotal: number
  tax: number
  total: number
  line_items: { description: string; qty: number; unit_price: number; amount: number }[]
}

/** Whoever gets an answer of the stand-in is told so with it. */
export interface Answered {
  notice: string
}

const NO_SERVICE = 'No AI service is connected'

/** Rough words as a clean text. The stand-in only sets capitals, full stops and lists. */
export async function draftText(task: DraftTask, input: string): Promise<Answered & { text: string }> {
  const measures = input.split(/\n+|;|,(?!\d)/)
  const text =
    task === 'draft_flha'
      ? sentences(measures)
          .map((measure) => `• ${measure}`)
          .join('\n')
      : input
          .split('\n')
          .map((line) => sentences(line.split(/(?<=[.!?])\s+/)).join(' '))
          .join('\n')
          .trim()
  return { text, notice: `${NO_SERVICE}: only capitals and full stops were put right.` }
}

/** What a photographed bill says. The stand-in can't read: every photo gives the same sample bill. */
export async function readBill(_photo: Buffer): Promise<Answered & { data: ReadBill }> {
  const line_items = [
    { description: 'Copper pipe 1/2 in, 10 ft', qty: 6, unit_price: 18.5, amount: 111 },
    { description: 'Ball valve 1/2 in', qty: 2, unit_price: 14.25, amount: 28.5 },
  ]
  const data = {
    vendor: 'Sample Plumbing Supply',
    invoice_no: 'SAMPLE-1',
    date: today10(),
    subtotal: 139.5,
    tax: 6.98,
    total: 146.48,
    line_items,
  }
  return { data, notice: `${NO_SERVICE}: this is a sample bill, not what your photo says.` }
}

function sentences(parts: string[]): string[] {
  const clean = parts
    .map((part) =>
      part
        .replace(/^[\s•*-]+/, '')
        .replace(/\s+/g, ' ')
        .trim(),
    )
    .filter(Boolean)
  return clean.map((part) => part.charAt(0).toUpperCase() + part.slice(1) + (/[.!?:]$/.test(part) ? '' : '.'))
}
