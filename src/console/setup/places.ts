import { html, type Markup } from '../../core/html'
import { suggestWherever } from '../../core/suggestions'
import { type Setup, wordsOf } from './setup'

const SUGGESTED = [
  'Langley',
  'Surrey',
  'Abbotsford',
  'Burnaby',
  'Vancouver',
  'Coquitlam',
  'Richmond',
  'North Vancouver',
  'West Vancouver',
  'Delta',
  'New Westminster',
  'Maple Ridge',
  'Port Coquitlam',
  'Chilliwack',
  'Mission',
]

/** Lists of places that grow by typing. */
export type PlaceList = 'service_areas' | 'jobCities'

/** What was added, each with a way to take it off again. */
export function tags(entries: { label: string; value: string }[], remove: string, action: string): Markup {
  return html`<ul class="tags">${entries.map(
    ({ label, value }) =>
      html`<li>${label}<button type="button" data-do="${action}" data-value="${value}" aria-label="${remove} ${label}"><i data-ic=close></i></button></li>`,
  )}</ul>`
}

export function placeTags(setup: Setup, list: PlaceList): Markup {
  const entries = setup.answers[list].map((place) => ({ label: place, value: place }))
  return tags(entries, wordsOf(setup).remove, list === 'jobCities' ? 'dropCity' : 'dropArea')
}

suggestWherever<string>('#biz-setup [data-places]', {
  label: 'Places',
  pause: 0,
  find: async (text) => SUGGESTED.filter((place) => text && place.toLowerCase().includes(text.toLowerCase())),
  option: (place) => place,
  choose(place, field) {
    field.value = place
    field.dispatchEvent(new Event('change', { bubbles: true }))
  },
})
