import { OPERATORS, type Place, placeOf, type Visitor } from '../tenant'

const SUSPENDED = 'This account is suspended.'
const FOR_THE_OFFICE = 'This app is for the office. Use the crew app to clock in.'
const FOR_THE_BOOKS = "This app is for whoever keeps the books. Ask the owner if that's you."

/**
 * Which business an office app opens for somebody, with which rights, or why it stays closed. Whoever isn't of the office
 * of another works in their own, agents and operators included.
 */
export function entryOf(visitor: Visitor, needsMoney: boolean): Pick<Place, 'business' | 'perm'> | string {
  const place = placeOf({ ...visitor, role: OPERATORS.includes(visitor.role ?? '') ? 'client' : visitor.role })
  if (place.page === 'suspended') return SUSPENDED
  if (place.page !== 'dashboard') return FOR_THE_OFFICE
  return needsMoney && !place.perm.canMoney ? FOR_THE_BOOKS : place
}
