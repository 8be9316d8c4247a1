import { supa } from '../../core/client'
import { pageAll, portions } from '../../core/reading'
import { kindOf } from '../kind'
import { quotedLiterally } from '../name-match'

/** What a business keeps in stock and orders, by name. */
export const materials = kindOf({
  table: 'materials',
  business: 'employer',
  label: 'Materials',
  order: [['name', true]],
  searched: ['name', 'category', 'barcode'],
  written: ['receive_order_line'],
})

/** What is offered: nobody orders what the business has given up. */
export const IN_USE = { active: true }

export const withUnit = ({ name, unit }: { name: string; unit: string | null }) => (unit ? `${name} (${unit})` : name)

/** The ids of the materials that are called so, by their names in small letters. */
export async function materialsNamed(business: string, names: string[]): Promise<Map<string, string>> {
  const alike = portions([...new Set(names.map((name) => `name.ilike."${quotedLiterally(name.trim())}"`))])
  const read = async (some: string[]) => {
    const { data, error } = await supa
      .from('materials')
      .select('id, name')
      .match({ employer: business, ...IN_USE })
      .or(some.join())
    if (error) throw new Error(error.message)
    return data
  }
  const found = (await Promise.all(alike.map(read))).flat()
  return new Map(found.map(({ id, name }) => [name.trim().toLowerCase(), id]))
}

interface Stocked {
  qty_on_hand: number | null
  reorder_level: number | null
}

/** Whether it is time to order more. */
export function isLow({ qty_on_hand, reorder_level }: Stocked): boolean {
  const level = Number(reorder_level) || 0
  return level > 0 && Number(qty_on_hand) <= level
}

/** What the business is short of, by name. */
export async function lowMaterials(business: string) {
  const levelled = await pageAll((from, to) =>
    supa
      .from('materials')
      .select('id, name, unit, qty_on_hand, reorder_level')
      .match({ employer: business, ...IN_USE })
      .gt('reorder_level', 0)
      .order('name')
      .order('id')
      .range(from, to),
  )
  return levelled.filter(isLow)
}
