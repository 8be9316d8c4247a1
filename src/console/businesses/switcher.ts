import { draw, html } from '../../core/html'
import { addressOf } from '../address'
import { OPERATORS } from '../tenant'
import type { Person } from '../visitor'
import { askForBusiness } from './add'

const ADD = 'add'

/** The choice among the person's businesses, under the brand of the side menu. */
export function mountSwitcher({ id, role, profile, businesses }: Person, current: string): void {
  const brand = document.querySelector('.sidebar .brand')
  if (!brand || document.querySelector('.switcher')) return
  const choices = [
    { value: id, name: profile.business || profile.full_name || 'My business' },
    ...businesses.map(({ client_id, business_name }) => ({ value: client_id, name: business_name || 'Business' })),
    { value: ADD, name: '＋ Add a business…' },
  ]
  const select = document.createElement('select')
  select.className = 'switcher'
  select.title = 'Switch business'
  select.setAttribute('aria-label', 'Switch business')
  draw(select, html`${choices.map(({ value, name }) => html`<option value="${value}">${name}</option>`)}`)
  select.value = current
  select.addEventListener('change', () => {
    const chosen = select.value
    select.value = current
    if (chosen === ADD) askForBusiness()
    // Without a name the address leads those who run the platform to their console.
    else window.location.assign(addressOf(chosen === id && !OPERATORS.includes(role ?? '') ? undefined : chosen))
  })
  brand.after(select)
}
