import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { pageAll } from '../core/reading'
import { taxMode } from './sales-tax'

export interface DocumentLine {
  desc?: string | null
  name?: string | null
  description?: string | null
  rate?: unknown
  tax?: unknown
  tax_pct?: unknown
  gst?: boolean | null
  pst?: boolean | null
  is_gst_eligible?: boolean | null
  is_pst_eligible?: boolean | null
}

/** Adds what a saved document sells for the first time to the business's catalogue. */
export async function registerItems(
  owner: string | null | undefined,
  lines: DocumentLine[] | null | undefined,
): Promise<void> {
  if (!owner || !Array.isArray(lines) || lines.length === 0) return
  try {
    const known = await pageAll((from, to) =>
      supa.from('items').select('id, name').eq('owner', owner).order('id').range(from, to),
    )
    const items = newItems(
      lines,
      known.map((item) => item.name ?? ''),
    ).map((item) => ({ id: uuid(), owner, ...item }))
    if (items.length === 0) return
    const { error } = await supa.from('items').insert(items)
    if (error) {
      await supa.from('items').insert(items.map(({ id, name, rate, tax_pct }) => ({ id, owner, name, rate, tax_pct })))
    }
  } catch {
    // The document is saved; the catalogue learns these items another time.
  }
}

function newItems(lines: DocumentLine[], known: string[]) {
  const taken = new Set(known.map((name) => name.trim().toLowerCase()))
  return lines.flatMap((line) => {
    const name = String(line.desc || line.name || line.description || '').trim()
    if (!name || taken.has(name.toLowerCase())) return []
    taken.add(name.toLowerCase())
    const item = { name, rate: Number(line.rate) || 0, tax_pct: Number(line.tax ?? line.tax_pct) || 0 }
    // Nobody has decided on its taxes yet: the business's own rule goes on to hold for it.
    if (line.gst === null && line.pst === null) {
      return { ...item, is_gst_eligible: null, is_pst_eligible: null, tax_mode: null }
    }
    const gst = Boolean(line.gst ?? line.is_gst_eligible ?? true)
    const pst = Boolean(line.pst ?? line.is_pst_eligible ?? true)
    return {
      ...item,
      is_gst_eligible: gst,
      is_pst_eligible: pst,
      tax_mode: taxMode(gst, pst),
    }
  })
}
