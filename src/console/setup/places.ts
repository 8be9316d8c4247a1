/*
 * Draws the chosen places as removable tags and, once loaded, suggests towns in the wizard's
 * fields marked data-places.
 */
import type { Markup } from '../../core/html'
import { suggestWherever } from '../../core/suggestions'
import { tags } from '../../core/tags'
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

export function placeTags(setup: Setup, list: PlaceList): Markup {
  const entries = setup.answers[list].map((place) => ({ label: place, value: place }))
  return tags(entries, wordsOf(setup).remove, list === 'jobCities' ? 'dropCity' : 'dropArea')
}

suggestWherever<string>('#biz-setup [data-places]', {
  label: 'Places',
  pause: 0,
  // Matches anywhere in the name: "van" finds Vancouver, North Vancouver and West Vancouver. Empty
  // text finds nothing.
  find: async (text) => SUGGESTED.filter((place) => text && place.toLowerCase().includes(text.toLowerCase())),
  option: (place) => place,
  choose(place, field) {
    field.value = place
    // Setting a value from code fires no event, and it is the change that adds the place.
    field.dispatchEvent(new Event('change', { bubbles: true }))
  },
})
