import { supa } from '../core/client'
import { draw, html, type Markup } from '../core/html'
import { $ } from '../core/page'

export interface Account {
  id: string
  name: string
  role: string | null
}

/** What the console opens with. */
export interface Start {
  /** Whose records there may be, the oldest first: businesses, their office users and the people who run the platform. */
  accounts: Account[]
  people: number
  /** Messages that wait for an answer. */
  contact: number
  support: number
}

/** Without it the console opens all the same, with nothing to choose from. */
export async function readAccounts(): Promise<Start | null> {
  const { data, error } = await supa.rpc('admin_start')
  if (error) console.warn(error)
  return data as Start | null
}

/** The accounts to choose from, marked where they are no business. */
export function accountOptions(accounts: Account[]): Markup {
  const marked = ({ name, role }: Account) => (role === 'client' ? name : `${name} (${role})`)
  return html`${accounts.map((account) => html`<option value="${account.id}">${marked(account)}</option>`)}`
}

/** Fills a choice of one account, or of one among all. */
export function offerAccounts(select: string, options: Markup, all = ''): void {
  draw($(select), html`${all && html`<option value="">${all}</option>`}${options}`)
}
