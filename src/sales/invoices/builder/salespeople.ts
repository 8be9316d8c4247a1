import { people } from '../../../business/people/people'
import { draw, html } from '../../../core/html'
import { $ } from '../../../core/page'
import { writing } from './writing'

/** Offers the business's people as those who landed the job. Any other name can be typed. */
export async function offerSalespeople(business: string): Promise<void> {
  const known = business ? await people.all(business, ['full_name', 'business']).catch(() => []) : []
  if (business !== writing.business()) return
  const names = known.map((person) => (person.full_name || person.business || '').trim()).filter(Boolean)
  const isFirst = (name: string, place: number) =>
    names.findIndex((other) => other.toLowerCase() === name.toLowerCase()) === place
  draw($('ib-salesperson-list'), html`${names.filter(isFirst).map((name) => html`<option value="${name}"></option>`)}`)
}
