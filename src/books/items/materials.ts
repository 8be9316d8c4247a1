import { IN_USE, materials } from '../../business/materials/materials'
import type { Database } from '../../core/tables'

export type Material = Pick<
  Database['public']['Tables']['materials']['Row'],
  'id' | 'name' | 'qty_on_hand' | 'reorder_level' | 'avg_cost'
>

/** What lies in the business's warehouse, by id. Where it can't be read, the catalogue does without. */
let stocked = new Map<string, Material>()

export const materialOf = (id: string | null | undefined) => stocked.get(id ?? '')
export const allMaterials = () => [...stocked.values()]

export async function readMaterials(business: string): Promise<void> {
  const columns: (keyof Material)[] = ['id', 'name', 'qty_on_hand', 'reorder_level', 'avg_cost']
  const rows = await materials.all(business, columns, IN_USE).catch(() => [])
  stocked = new Map(rows.map((material) => [material.id, material]))
}
