/*
 * Covers the rules for places, the cities proposed for homeowners' jobs, and what is sent to the
 * backend.
 */
import { expect, test } from 'vitest'
import { addPlace, firstAnswers, proposeCities, toSave } from './answers'

// Places are compared by their letters and digits alone, in any script. " - " has none and is
// dropped, and 100 letters are cut to 80.
test.each([
  ['north-vancouver', ['North Vancouver']],
  [' Surrey ', ['North Vancouver', 'Surrey']],
  [' - ', ['North Vancouver']],
  ['神戸', ['North Vancouver', '神戸']],
  ['x'.repeat(100), ['North Vancouver', 'x'.repeat(80)]],
])('a place is listed once, however it is written: %s', (typed, listed) => {
  // A new list for each case, since addPlace changes the one it is given.
  const places = ['North Vancouver']
  addPlace(places, typed)
  expect(places).toEqual(listed)
})

test.each([
  [{ city: ' Surrey ' }, ['Surrey']],
  [{ city: ' ' }, []],
  [{ city: 'Surrey', service_areas: ['Delta', 'Mission'] }, ['Delta', 'Mission']],
  [{ city: 'Surrey', jobCities: ['Langley'] }, ['Langley']],
])('homeowners’ jobs are looked for where the business works: %o', (told, cities) => {
  expect(proposeCities({ ...firstAnswers(), ...told })).toEqual(cities)
})

test.each([
  [{ wantsJobs: true, acceptsTerms: true }, true, true],
  [{ wantsJobs: true, acceptsTerms: false }, true, false],
  [{ wantsJobs: false, acceptsTerms: true }, false, false],
])('nothing of the marketplace is told unless it is wanted and its terms accepted: %o', (told, interest, tells) => {
  const sent = toSave({ ...firstAnswers({ crew_size: '0' }), ...told }, 'fr')
  expect(sent).toMatchObject({
    marketplace_interest: interest,
    crew_size: '0',
    years_in_business: null,
    country: 'Canada',
  })
  // Asks for the key itself, so a marketplace entry that is present but undefined would fail too.
  expect('marketplace' in sent).toBe(tells)
})
