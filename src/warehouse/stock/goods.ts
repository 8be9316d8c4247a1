import { materials } from '../../business/materials/materials'
import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Material = Pick<
  Tables['materials']['Row'],
  'id' | 'name' | 'unit' | 'category' | 'barcode' | 'preferred_supplier_id' | 'reorder_level'
>
export type Supplier = Pick<Tables['suppliers']['Row'], 'id' | 'name' | 'email' | 'phone' | 'account_number'>

const COLUMNS: (keyof Material)[] = [
  'id',
  'name',
  'unit',
  'category',
  'barcode',
  'preferred_supplier_id',
  'reorder_level',
]

/** The most materials that a list shows at once. Its filter finds the others. */
const CAP = 200

/** Some of the materials in use, by name, and whether there are more. */
export interface Listed {
  materials: Material[]
  hasMore: boolean
}

/** The materials in whose name or category a text is found. */
export async function listMaterials(business: string, text: string): Promise<Listed> {
  const found = await materials.find(business, COLUMNS, { text: text.trim(), most: CAP + 1, where: { active: true } })
  return { materials: found.slice(0, CAP), hasMore: found.length > CAP }
}

/** What stands under such a list, where something has to be said. */
export function noteUnder({ materials, hasMore }: Listed, text: string, none: string): string | false {
  if (hasMore) return 'There are more. Type a name above to find one of them.'
  return materials.length === 0 && (text.trim() ? 'No matches.' : none)
}

/** The material that carries a code. */
export async function materialWithCode(business: string, barcode: string): Promise<Material | undefined> {
  return (await materials.all(business, COLUMNS, { barcode, active: true }))[0]
}

export async function materialOf(id: string): Promise<Material | undefined> {
  return id ? (await materials.byId([id], COLUMNS))[0] : undefined
}

/** Who sells to the business, by name. */
export function readSuppliers(business: string): Promise<Supplier[]> {
  return pageAll<Supplier>((from, to) =>
    supa
      .from('suppliers')
      .select('id, name, email, phone, account_number')
      .eq('employer', business)
      .eq('active', true)
      .order('name')
      .order('id')
      .range(from, to),
  )
}
