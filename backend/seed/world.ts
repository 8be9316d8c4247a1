import { createHash } from 'node:crypto'

/** The same word always gives the same id, so demo rows can name each other and tests can name them. */
export function idOf(name: string): string {
  const hex = createHash('sha256').update(`wrenfold demo ${name}`).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

/** A day counted from today, as the local date that it is: `day(-3)` is three days ago. */
export function day(offset: number, today = new Date()): string {
  const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset)
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')
}

/** An instant on a day counted from today: `at(-1, 7, 30)` is yesterday at 7:30. */
export function at(offset: number, hour: number, minute = 0, today = new Date()): string {
  return new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset, hour, minute).toISOString()
}

export type Demo = keyof typeof logins

/** The demo sign-ins, each `<key>@demo.test`. */
export const logins = {
  owner: { full_name: 'Maren Holt', role: 'client' },
  office: { full_name: 'Priya Nair', role: 'staff' },
  bookkeeper: { full_name: 'Tom Achterberg', role: 'staff' },
  lead: { full_name: 'Joe Cardinal', role: 'worker' },
  crew: { full_name: 'Sam Okafor', role: 'worker' },
  agent: { full_name: 'Ines Calder', role: 'client' },
  affiliate: { full_name: 'Rhys Delaney', role: 'affiliate' },
  admin: { full_name: 'Ada Winslow', role: 'admin' },
  boss: { full_name: 'Nora Finch', role: 'super_admin' },
  other: { full_name: 'Bill Sorensen', role: 'client' },
} as const

/** The plumbing and heating firm in Calgary that the demo shows, and the small one beside it. */
export const firm = idOf('owner')
export const otherFirm = idOf('other')

/** Crew members whom the office keeps without a sign-in. */
export const crewWithoutLogin = {
  marc: { id: idOf('marc'), full_name: 'Marc Tremblay' },
  lena: { id: idOf('lena'), full_name: 'Lena Fuchs' },
  ravi: { id: idOf('ravi'), full_name: 'Ravi Sandhu' },
} as const
