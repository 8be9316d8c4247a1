/** How much of an item is there, and whether that is too little. */
export function stockLabel(quantity: unknown, reorder?: unknown): string {
  if (quantity == null) return ''
  const stock = Number(quantity) || 0
  const level = Number(reorder) || 0
  return `${stock} in stock${level > 0 && stock <= level ? ' ⚠ low' : ''}`
}
