import { UNNAMED } from './controls'
import { draw, html, type Markup } from './html'
import { factsLine, suggest } from './suggestions'
import { onRenewal } from './writes'

export interface Choice {
  id: string
  name: string
  /** What tells it from others of a similar name. */
  facts?: (string | null | undefined | false)[]
  /** The heading under which it stands. */
  group?: string
}

export interface Choices {
  /** What they are called for those who hear the page: "Jobs". */
  label: string
  /** The choice of none of them. Without it one has to be chosen. */
  none?: string
  /** Stands in the list while there are none. */
  empty?: string
  /** So many at most that a text is found in, the likeliest first. No text is found in all of them. */
  find(text: string, most: number): Promise<Choice[]>
  /** What one is called, whether it is still offered or not. Null when it has been deleted. */
  nameOf(id: string): Promise<string | null | undefined>
}

/** More than anybody looks through: then the field is searched. */
const MOST_LISTED = 100
const SUGGESTED = 8

const offered = new Map<HTMLSelectElement, Choices>()
const followed = new WeakSet<HTMLSelectElement>()
const searches = new WeakMap<HTMLSelectElement, HTMLInputElement>()

/**
 * Lets a select choose one of many records. A few are listed in it. Of many it shows the one chosen, in a field that
 * finds the others by what is typed. Either way the select holds the choice, also one that isn't offered any more.
 */
export async function offerChoices(select: HTMLSelectElement | null | undefined, choices: Choices): Promise<void> {
  if (!select) return
  offered.set(select, choices)
  const found = await choices.find('', MOST_LISTED + 1).catch((error) => {
    // What was offered before stays. An empty list would say that there are none.
    if (!select.value && select.options.length < 2 && !searches.has(select))
      draw(select, html`<option value="">Couldn’t be loaded. Open this again.</option>`)
    throw error
  })
  // By now it may choose among others.
  if (offered.get(select) !== choices) return
  const isLong = found.length > MOST_LISTED
  const listed = isLong ? [] : found
  const { value } = select
  const before = select.selectedOptions[0]?.text
  const none = choices.none ?? (isLong ? '' : found.length === 0 ? choices.empty : undefined)
  draw(select, html`${none !== undefined && html`<option value="">${none}</option>`}${grouped(listed)}`)
  const isKept = value && !listed.some(({ id }) => id === value)
  if (isKept) select.add(new Option(before, value))
  if (value) select.value = value
  if (isLong) searchFor(select)
  else endSearch(select)
  if (!followed.has(select)) {
    followed.add(select)
    select.addEventListener('put', () => (shownIn(select) === UNNAMED ? nameChosen(select) : show(select)))
    select.form?.addEventListener('reset', () => setTimeout(() => show(select)))
  }
  if (isKept) await nameChosen(select)
  else show(select)
}

/** The same for records that the page has read whole. */
export function offerAmong(
  select: HTMLSelectElement | null | undefined,
  all: Choice[],
  names: Pick<Choices, 'label' | 'none' | 'empty'>,
): Promise<void> {
  return offerChoices(select, {
    ...names,
    find: async (text, most) =>
      all.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase())).slice(0, most),
    nameOf: async (id) => all.find((choice) => choice.id === id)?.name,
  })
}

// What may be called otherwise by now, or be gone, is offered anew.
onRenewal((label) => {
  for (const [select, choices] of offered) {
    if (!select.isConnected) offered.delete(select)
    else if (choices.label === label) void offerChoices(select, choices).catch(console.warn)
  }
})

/** The groups in the order in which they were found, each by name. Of equal names the facts are told, too. */
function grouped(listed: Choice[]): Markup {
  const groups = [...new Set(listed.map(({ group }) => group))]
  const isTwice = (name: string) => listed.filter((choice) => choice.name === name).length > 1
  // Code reads the text of an option, people its label.
  const label = ({ name, facts = [] }: Choice) =>
    isTwice(name) && html` label="${[name, ...facts].filter(Boolean).join(' · ')}"`
  return html`${groups.map((group) => {
    const options = listed
      .filter((choice) => choice.group === group)
      .toSorted((one, other) => one.name.localeCompare(other.name))
      .map((choice) => html`<option value="${choice.id}"${label(choice)}>${choice.name}</option>`)
    return group ? html`<optgroup label="${group}">${options}</optgroup>` : options
  })}`
}

/** Names what is chosen and not listed as it is called now. */
async function nameChosen(select: HTMLSelectElement): Promise<void> {
  const [option] = select.selectedOptions
  const name = await offered
    .get(select)!
    .nameOf(option!.value)
    .catch(() => undefined)
  if (name) option!.text = name
  else if (name === null && select.options[0]!.value === '') option!.remove()
  show(select)
}

function show(select: HTMLSelectElement): void {
  const search = searches.get(select)
  if (!search) return
  search.disabled = select.disabled
  if (search !== document.activeElement) search.value = shownIn(select)
}

const shownIn = ({ value, selectedOptions }: HTMLSelectElement) => (value ? selectedOptions[0]!.text : '')

function searchFor(select: HTMLSelectElement): void {
  const choices = () => offered.get(select)!
  const known = searches.get(select)
  if (known) {
    known.placeholder = choices().none || 'Search…'
    return
  }
  const field = document.createElement('input')
  searches.set(select, field)
  field.className = 'choice'
  field.placeholder = choices().none || 'Search…'
  if (select.id) field.id = `${select.id}-search`
  field.ariaLabel = select.ariaLabel
  for (const label of select.labels) label.htmlFor = field.id
  select.before(field)
  select.hidden = true

  // What is chosen is no search: whoever opens the list wants another.
  const find = (text: string) => choices().find(text === shownIn(select) ? '' : text, SUGGESTED)
  const take = (choice?: Choice) => {
    if ((choice?.id ?? '') !== select.value) {
      select.querySelector('option:not([value=""])')?.remove()
      if (choice) select.add(new Option(choice.name, choice.id))
      select.value = choice?.id ?? ''
      for (const event of ['input', 'change']) select.dispatchEvent(new Event(event, { bubbles: true }))
    }
    field.value = shownIn(select)
  }
  suggest<Choice>(field, {
    label: choices().label,
    pause: 100,
    isChoice: true,
    find: (text) => find(text).catch(() => null),
    option: ({ name, facts = [] }) => html`<b data-no-tr>${name}</b>${factsLine(facts)}`,
    none: 'No match.',
    choose: take,
  })
  let goesOn = false
  field.addEventListener('keydown', (event) => {
    goesOn = event.key === 'Tab'
    // It would confirm the form with what was chosen before.
    if (event.key === 'Enter' && field.value !== shownIn(select)) {
      event.preventDefault()
      event.stopPropagation()
    }
  })
  field.addEventListener('blur', async () => {
    const text = field.value.trim()
    if (text === shownIn(select)) return
    if (!text) {
      if (choices().none !== undefined) take()
      return show(select)
    }
    // Who types fast is gone before the list is there. What they meant is the first match, as in a list.
    const found = await find(text).catch(() => [])
    if (field === document.activeElement || field.value.trim() !== text) return
    const exact = found.find(({ name }) => name.trim().toLowerCase() === text.toLowerCase())
    const meant = exact ?? (goesOn || found.length === 1 ? found[0] : undefined)
    if (meant) take(meant)
    // What stands there is what is chosen.
    show(select)
  })
}

function endSearch(select: HTMLSelectElement): void {
  const field = searches.get(select)
  if (!field) return
  for (const label of field.labels ?? []) label.htmlFor = select.id
  field.remove()
  searches.delete(select)
  select.hidden = false
}
