import { settingsOf } from '../../business/settings'
import { termsNow } from '../../business/terms'
import { draw, html } from '../../core/html'
import { element, manager } from '../manager'
import { factsOfNamesakes } from '../namesakes'
import type { Person } from '../team'

const field = () => element('inviteForm')?.querySelector<HTMLSelectElement>('[name=known]')

/** The record of whom the form invites, when the office has kept one until now. */
export const chosenRecord = () => field()?.value || null

/** Tells records of people who sign in under another one by now. */
export function signsInElsewhere(workers: Person[]): (person: Person) => boolean {
  const logins = new Set(workers.flatMap(({ managed, email }) => (managed || !email ? [] : [email.toLowerCase()])))
  return ({ managed, email }) => Boolean(managed && email && logins.has(email.trim().toLowerCase()))
}

/**
 * Lets the form name somebody whom the office keeps without a login. They find their hours, pay and work under the one they get.
 */
export function offerKnown(workers: Person[]): void {
  const form = element('inviteForm')
  if (!form) return
  const isElsewhere = signsInElsewhere(workers)
  const known = workers.filter((person) => person.managed && !isElsewhere(person))
  const facts = factsOfNamesakes(workers)
  const select = field() ?? addField(form)
  const chosen = select.value
  draw(
    select,
    html`<option value="">No, somebody new</option>${known.map(
      ({ id, full_name, active }) =>
        html`<option value="${id}">${full_name}${facts.get(id) && ` · ${facts.get(id)}`}${active === false && ' (archived)'}</option>`,
    )}`,
  )
  select.value = known.some(({ id }) => id === chosen) ? chosen : ''
  select.closest<HTMLElement>('.grid')!.hidden = !known.length
  select.onchange = () => fillIn(known.find(({ id }) => id === select.value))
}

function addField(form: HTMLElement): HTMLSelectElement {
  const place = document.createElement('div')
  place.className = 'grid pairs'
  place.style.setProperty('--cols', '5')
  const id = `${form.id}-known`
  draw(
    place,
    html`<div class="field w2"><label for="${id}">On your team already?</label><select id="${id}" name="known"></select></div>`,
  )
  // The address comes first: whoever begins to type it would choose somebody here.
  form.querySelector('.btn')!.before(place)
  return place.querySelector('select')!
}

/** Their terms go on, unless the office writes others over them. */
function fillIn(person: Person | undefined): void {
  if (!person) return
  const { pay_rate: rate } = termsNow(person, settingsOf(manager.business))
  const terms = { email: person.email, trade: person.trade, level: person.level, rate }
  for (const [purpose, value] of Object.entries(terms)) {
    const control = element<HTMLInputElement>(purpose as keyof typeof terms)
    if (control && (value || purpose !== 'email')) control.value = String(value ?? '')
  }
}
