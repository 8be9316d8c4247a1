/*
 * Checks how a trade's words replace the pages' own, from plain text through printed titles to
 * whole documents. The expected strings rest on the real industry packs, so changing a pack's
 * terms can break them. Plain text goes through `wordingOf`, strings of markup through
 * `markupWordingOf`, and `html` templates through their own `reworded`.
 */
import { expect, test } from 'vitest'
import { html } from '../../core/html'
import { INDUSTRY_PACKS } from '../packs/industries'
import { documentTerms, escapedTerms, markupWordingOf, wordingOf } from './reword'

// In "Job / project", the first word becomes "Project", and the doubled "Project / project" then
// shrinks to one. "FLHA" gets a capital only at the very start: later "an FLHA" turns into "a
// safety check", article included. In "Workeré" the word still matches, because `\b` counts é as
// no word character.
test.each([
  ['gc', 'Job site, jobs and Estimates', 'Site, projects and Bids'],
  ['gc', 'Jobsite: two Jobs, Customer’s jobbers', 'Site: two Projects, Client’s jobbers'],
  ['gc', 'Job / project (optional)', 'Project (optional)'],
  ['security', 'Job title: Job site', 'Job title: Post'],
  ['security', 'Issue to a job. A job has a worker', 'Issue to an assignment. An assignment has a guard'],
  ['gc', 'Write an estimate', 'Write a bid'],
  ['cleaning', 'FLHA today: sign an FLHA', 'Safety check today: sign a safety check'],
  ['cleaning', 'Foreman: Toolbox talks for Workers', 'Team lead: Safety briefings for Cleaners'],
  ['cleaning', 'Safety & FLHA, Foremen', 'Site safety checks, Foremen'],
  ['landscaping', 'Workeré', 'Crew memberé'],
  ['trade', 'Job site', 'Job site'],
])('%s: %s', (code, text, reworded) => expect(wordingOf(INDUSTRY_PACKS[code]!.terms)(text)).toBe(reworded))

const documentsOf = (code: string) => documentTerms(INDUSTRY_PACKS[code]!.terms, INDUSTRY_PACKS[code]!.docs?.labels)

test.each([
  ['homecare', 'Daily report', 'Care visit note'],
  ['gc', 'Daily report: Job 4, same job as before', 'Site report: Project 4, same job as before'],
  // The name of the paper goes before the word of the pages.
  ['cleaning', 'Material order', 'Supplies order'],
])('printed for %s: %s', (code, text, reworded) => expect(wordingOf(documentsOf(code))(text)).toBe(reworded))

test('in markup only what people read is reworded', () => {
  // The first and last "Job site" stay, since only text with a tag on both sides is matched.
  const markup = 'Job site <b title="Job site">Job site</b><i>Safety &amp; FLHA</i> Job site'
  expect(markupWordingOf(documentsOf('landscaping'))(markup)).toBe(
    'Job site <b title="Job site">Property</b><i>Safety &amp; hazard checks</i> Job site',
  )
})

test('a document leaves alone what people and firms are called', () => {
  // A cell is matched whole and returned as it is, so the tags inside it don't expose "Materials".
  const markup =
    '<h1 data-no-tr>The Clean Crew</h1><p>Crew</p><tr><th>Worker</th><td>Trade <b>Materials</b> Ltd</td><th>Crew</th></tr>'
  expect(markupWordingOf(documentsOf('cleaning'))(markup)).toBe(
    '<h1 data-no-tr>The Clean Crew</h1><p>Team</p><tr><th>Cleaner</th><td>Trade <b>Materials</b> Ltd</td><th>Team</th></tr>',
  )
})

test('what people wrote into a document stays, wherever it stands', () => {
  const [business, heads] = ['Crew Cuts Barber', ['Worker', 'Materials']]
  // The same two words are inserted twice: alone in a `th` they count as heads and change, in the
  // `td` they stay.
  const paper = html`<p title="Crew">Crew &amp; Worker at ${business}: ${html`<b class="${'Crew'}">Crew</b>`} ${['Crew late', ' & Worker ill']}</p>
    <h2${html` data-no-tr`}>${business}</h2><tr>${heads.map((head) => html`<th${html` class="r" title="Crew"`}>${head}</th>`)}</tr><td>${heads}</td>`
  const cleaning = wordingOf(escapedTerms(documentsOf('cleaning')))
  expect(
    paper.reworded(cleaning),
  ).toBe(`<p title="Crew">Team &amp; Cleaner at Crew Cuts Barber: <b class="Crew">Team</b> Crew late &amp; Worker ill</p>
    <h2 data-no-tr>Crew Cuts Barber</h2><tr><th class="r" title="Crew">Cleaner</th><th class="r" title="Crew">Supplies</th></tr><td>WorkerMaterials</td>`)
})
