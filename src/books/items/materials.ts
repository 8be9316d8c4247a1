import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'

export type Material = Pick<
  Database['public']['Tables']['materials']['Row'],
  'id' | 'name' | 'qty_on_hand' | 'reorder_level' | 'avg_cost'
>

/** What lies in the business's warehouse, by id. Where it can't be read, the catalogue does without. */
let materials = new Map<string, Material>()

export const materialOf = (id: string | null | undefined) => materials.get(id ?? '')
export const allMaterials = () => [...materials.values()]

export async function readMaterials(business: string): Promise<void> {
  const read = (from: number, to: number) =>
    supa
      .from('materials')
      .select('id, name, qty_on_hand, reorder_level, avg_cost')
      .eq('employer', business)
      .eq('active', true)
      .order('name')
      .order('id')
      .range(from, to)
  const rows = await pageAll<Material>(read).catch(() => [])
  materials = new Map(rows.map((material) => [material.id, material]))
}

/** Whether it is time to order more. */
export function isLow({ qty_on_hand, reorder_level }: Material): boolean {
  const level = Number(reorder_level) || 0
  return level > 0 && Number(qty_on_hand) <= level
}
