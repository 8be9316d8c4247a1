import { offerChoices } from '../../core/choices'
import { IN_USE, materials, withUnit } from './materials'

interface Named {
  name: string
  unit: string | null
  qty_on_hand: number | null
}

/** Lets a select choose one of a business's materials, however many there are. */
export function offerMaterials(
  select: HTMLSelectElement | null | undefined,
  business: string,
  none?: string,
  /** What one is called in the list. */
  label: (material: Named) => string = withUnit,
): Promise<void> {
  return offerChoices(select, {
    label: materials.label,
    none,
    empty: 'No materials yet',
    find: async (text, most) => {
      const found = await materials.find(business, ['id', 'name', 'unit', 'category', 'qty_on_hand'], {
        text,
        most,
        where: IN_USE,
      })
      return found.map((material) => ({ id: material.id, name: label(material), facts: [material.category] }))
    },
    nameOf: async (id) => {
      const [material] = await materials.byId([id], ['name', 'unit', 'qty_on_hand'])
      return material ? label(material) : null
    },
  })
}
