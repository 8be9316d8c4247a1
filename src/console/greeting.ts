import { $ } from '../core/page'
import type { Person } from './visitor'

/** Greets the person by name, on the page and in the menu's foot. */
export function greet({ profile, email, role, businesses }: Person, shown: string): void {
  const { full_name: name } = profile
  const business = businesses.find(({ client_id }) => client_id === shown)?.business_name ?? profile.business
  $('who-name')!.textContent = name || email
  $('greeting')!.textContent = `Welcome, ${name?.trim().split(/\s+/)[0] || 'back'}`
  if (business) nameBusiness(business)
  $('admin-link')!.hidden = role !== 'admin'
}

/** Names the business that the console shows, also after it was given another name. */
export function nameBusiness(name: string): void {
  $('greeting-sub')!.textContent = `${name} — here's your account snapshot.`
  const choice = document.querySelector('.switcher option:checked')
  if (choice) choice.textContent = name
}
