import { supa } from '../../core/client'
import { html, type Markup } from '../../core/html'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Material = Pick<
  Tables['materials']['Row'],
  'id' | 'name' | 'unit' | 'category' | 'barcode' | 'preferred_supplier_id' | 'reorder_level'
>
export type Supplier = Pick<Tables['suppliers']['Row'], 'id' | 'name' | 'email' | 'phone' | 'account_number'>
type Job = Pick<Tables['jobs']['Row'], 'id' | 'name'>

/** What can be moved, where to, and who sells it. */
export interface Goods {
  materials: Material[]
  jobs: Job[]
  suppliers: Supplier[]
}

let readFor = ''
let reading: Promise<Goods> | undefined

/** Read once for all panels of the warehouse, and again where that failed. They change it in place. */
export function readGoods(business: string): Promise<Goods> {
  if (business !== readFor) reading = undefined
  readFor = business
  reading ??= readAll(business).catch((error) => {
    reading = undefined
    throw error
  })
  return reading
}

/** Adds a material that came to be elsewhere. What is still to be read will have it. */
export function learnMaterial(business: string, made: Pick<Material, 'id' | 'name'> & Partial<Material>): void {
  if (business !== readFor) return
  const add = ({ materials }: Goods) => {
    if (materials.some(({ id }) => id === made.id)) return
    const rest = { unit: null, category: null, barcode: null, preferred_supplier_id: null, reorder_level: 0 }
    materials.push({ ...rest, ...made })
    materials.sort((one, other) => one.name.localeCompare(other.name))
  }
  void reading?.then(add, () => {})
}

async function readAll(business: string): Promise<Goods> {
  const [materials, jobs, suppliers] = await Promise.all([
    pageAll<Material>((from, to) =>
      supa
        .from('materials')
        .select('id, name, unit, category, barcode, preferred_supplier_id, reorder_level')
        .eq('employer', business)
        .eq('active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
    pageAll<Job>((from, to) =>
      supa.from('jobs').select('id, name').eq('employer', business).order('name').order('id').range(from, to),
    ),
    pageAll<Supplier>((from, to) =>
      supa
        .from('suppliers')
        .select('id, name, email, phone, account_number')
        .eq('employer', business)
        .eq('active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
  ])
  return { materials, jobs, suppliers }
}

export function materialOptions(materials: Material[]): Markup {
  if (materials.length === 0) return html`<option value="">No materials yet</option>`
  return html`${materials.map((material) => html`<option value="${material.id}">${withUnit(material)}</option>`)}`
}

export function jobOptions(jobs: Job[], none = '—'): Markup {
  return html`<option value="">${none}</option>${jobs.map(({ id, name }) => html`<option value="${id}">${name || 'Job'}</option>`)}`
}

export const withUnit = ({ name, unit }: { name: string; unit: string | null }) => (unit ? `${name} (${unit})` : name)
