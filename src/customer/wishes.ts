import { cityLine } from '../business/sender'
import { today10 } from '../core/format'
import { html, type Markup } from '../core/html'
import { type Company, logo } from './company'

// What the forms have in common through which people ask a business for work.

const TIMES = ['Morning', 'Afternoon', 'Evening', 'As soon as possible', "I'm flexible"]

/** The text of a request. The schedule reads the wished time back from its first line. */
export function withWishedTime(text: string, { date, time }: { date: string; time: string }): string {
  const when = [date, time].filter(Boolean).join(' · ')
  return [when && `📅 Preferred: ${when}`, text.trim()].filter(Boolean).join('\n')
}

/** Whose form it is. */
export function formHead(company: Company): Markup {
  const { city, province } = company
  const place = cityLine({ city, province })
  return html`<section class="panel sender">${logo(company)}<b data-no-tr>${company.business_name}</b>${place && html`<p>${place}</p>`}</section>`
}

export function timeFields(question: string): Markup {
  return html`<fieldset class="field">
    <legend class="label"><i data-ic=calendar></i> ${question} <small>(optional)</small></legend>
    <div class="when">
      <input name="date" type="date" min="${today10()}" aria-label="Preferred date">
      <select name="time" aria-label="Preferred time">
        <option value="">Time that suits me</option>
        ${TIMES.map((time) => html`<option>${time}</option>`)}
      </select>
    </div>
  </fieldset>`
}

/** Who has the request now, and how to reach them sooner. */
export function thanks(name: string, { business_name, contact_phone }: Company, next = ''): string {
  return `Thanks, ${name}. ${business_name || 'The team'} has your request${next}${contact_phone ? ` — or call ${contact_phone}` : ''}.`
}
