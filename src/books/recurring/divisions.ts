/** The parts of a business that its recurring revenue may belong to. */
export const DIVISIONS = new Map([
  ['deliveries', '🚚 Deliveries'],
  ['warehouse', '📦 Warehouse'],
  ['dispatch', '🚚 Dispatch'],
  ['trade', '👷 Trade'],
  ['books', '🧾 Books'],
])

/** One that nobody offers any more is called as it is stored. */
export function divisionName(division: string | null): string {
  return DIVISIONS.get(division ?? '') ?? division ?? ''
}
