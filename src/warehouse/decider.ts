import { actingPerson } from '../business/audit'
import { nameOf } from '../business/people/names'

/** The name that goes on record for a decision of the office. */
export async function decider(): Promise<string> {
  const person = actingPerson()
  return window.__auditActorName || (await nameOf(person)) || person || 'Office'
}
