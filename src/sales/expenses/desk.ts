import { textIn } from '../fields'

/** Who keeps expenses on this page: a business its own, or the operator those of all, whose names it then knows. */
export const desk = { owner: '', businesses: null as Map<string, string> | null }

/** Whose expense the form is about. */
export function business(): string {
  return desk.businesses ? textIn(idOf('client')) : desk.owner
}

/** The operator's form asks for less, and its ids are its own. */
export function idOf(field: string): string {
  return `${desk.businesses ? 'exp' : 'c-exp'}-${field}`
}
