export function greeting(hour: number): string {
  return hour < 12 ? 'Good morning' : hour < 18 ? 'Good afternoon' : 'Good evening'
}

export interface Names {
  /** As the crew app greets: "there" while it knows no name. */
  crew?: string | null
  /** The side menu's line on who is signed in: "Dana Marlow · Owner". */
  who?: string | null
  actor?: string | null
}

export function firstName({ crew, who, actor }: Names): string {
  // Accounts without a name are shown by their e-mail address, which greets nobody.
  const first = (text?: string | null) =>
    text
      ?.trim()
      .split(/\s+/)
      .find((word) => !word.includes('@')) ?? ''
  const greeted = first(crew)
  return (/^there$/i.test(greeted) ? '' : greeted) || first(who?.split('·')[0]) || first(actor)
}
