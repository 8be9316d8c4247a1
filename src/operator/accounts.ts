import { offerChoices } from '../core/choices'
import { supa } from '../core/client'
import { explain } from '../core/failure'
import { draw, html, type Markup } from '../core/html'
import { stored } from '../core/lists/portions'
import { $ } from '../core/page'
import { toast } from '../core/toast'
import { drawWhenShown } from '../core/views'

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

/** What an account to choose is called: marked where it is no business. */
export function accountLabel({ name, role }: { name: string; role?: string | null }): string {
  return role && role !== 'client' ? `${name} (${role.replaceAll('_', ' ')})` : name
}

export function accountOptions(accounts: Account[]): Markup {
  return html`${accounts.map((account) => html`<option value="${account.id}">${accountLabel(account)}</option>`)}`
}

/** Fills a choice of one account, or of one among all, once somebody can see it: there may be thousands. */
export function offerAccounts(select: string, options: Markup, all = ''): void {
  const place = $(select)
  drawWhenShown(place, () => draw(place, html`${all && html`<option value="">${all}</option>`}${options}`))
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
