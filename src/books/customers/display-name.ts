interface Contact {
  first: string | null
  last: string | null
  company: string | null
}

/** What a customer is called until somebody decides otherwise: a person by name, a business as the company. */
export function displayNameFor({ first, last, company }: Contact, isIndividual: boolean): string {
  const person = [first, last].filter(Boolean).join(' ')
  return (isIndividual ? person || company : company || person) ?? ''
}
