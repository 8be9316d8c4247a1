import { offerChoices } from '../core/choices'
import { supa } from '../core/client'
import { explain } from '../core/failure'
import { draw, html, type Markup } from '../core/html'
import { stored } from '../core/lists/portions'
import { $ } from '../core/page'
import { toast } from '../core/toast'

export interface Account {
  id: string
  name: string
  role: string | null
  /** Also of those who have come to run the platform since. */
  is_business: boolean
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
  if (error) toast('The businesses to choose from could not be loaded. Reload the page.')
  return data as Start | null
}

/** The accounts to choose from, marked where they are no business. */
export function accountOptions(accounts: Account[]): Markup {
  const marked = ({ name, role }: Account) => (role === 'client' ? name : `${name} (${role?.replaceAll('_', ' ')})`)
  return html`${accounts.map((account) => html`<option value="${account.id}">${marked(account)}</option>`)}`
}

/** Fills a choice of one account, or of one among all. */
export function offerAccounts(select: string, options: Markup, all = ''): void {
  draw($(select), html`${all && html`<option value="">${all}</option>`}${options}`)
}

const businesses = stored<{ id: string; name: string }>('list_clients')

/** Lets a select choose one business, however many there are. */
export function offerBusinesses(select: string, none: string): void {
  const choices = {
    label: 'Businesses',
    none,
    find: async (search: string, most: number) => (await businesses('', { search, most, sort: 'name', up: true })).rows,
    nameOf: async (id: string) => (await businesses('', { id })).rows[0]?.name ?? null,
  }
  offerChoices($<HTMLSelectElement>(select), choices).catch(console.warn)
}

/** Changes what the people who run the platform decide about an account, or says why not. */
export async function changeAccount(id: string, columns: { active: boolean } | { managed: boolean }): Promise<boolean> {
  const { data, error } = await supa.from('profiles').update(columns).eq('id', id).select('id')
  if (error || !data.length)
    toast(`Couldn't update: ${error ? explain(error.message) : 'you may not change this account.'}`)
  return !error && data.length > 0
}
