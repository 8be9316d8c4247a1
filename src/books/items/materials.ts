import { IN_USE, materials } from '../../business/materials/materials'
import type { Database } from '../../core/tables'

export type Material = Pick<
  Database['public']['Tables']['materials']['Row'],
  'id' | 'name' | 'qty_on_hand' | 'reorder_level' | 'avg_cost'
>

const COLUMNS: (keyof Material)[] = ['name', 'qty_on_hand', 'reorder_level', 'avg_cost']

/** What lies in the warehouse of the items that are sold from there, by id. Where it can't be read, the catalogue does without. */
const stocked = new Map<string, Material>()

export const materialOf = (id: string | null | undefined) => stocked.get(id ?? '')

export async function readMaterials(ids: (string | null)[]): Promise<void> {
  for (const material of await materials.byId(ids, COLUMNS).catch(() => [])) stocked.set(material.id, material)
}

/** Whether the business keeps anything in stock that an item could be sold from. */
export async function keepsStock(business: string): Promise<boolean> {
  const [first] = await materials.find(business, ['id'], { text: '', most: 1, where: IN_USE }).catch(() => [])
  return Boolean(first)
}
