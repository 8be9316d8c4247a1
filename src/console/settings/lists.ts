/*
 * Keeps the taxes, payment terms and expense categories of a business, each as an array in one
 * column of its settings row. LISTS holds what differs between them. Adding, removing and loading
 * defaults all go through change, which reads the row anew, works out the next array from it and
 * writes that array back whole. Two maps carry state from one click to the next: what the tables
 * show, and which entry was sent without a confirmed answer.
 */
import { DEFAULT_EXP_CATS } from '../../business/constants'
import type { SettingsRow } from '../../business/settings'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { isSame } from '../../core/changes'
import { whyUnsaved } from '../../core/failure'
import { figure } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { inTurn } from '../../core/sync/turns'
import { currentPack } from '../packs/active'
import { _packExpCats } from '../packs/offers'
import { readSettings, saveSettings } from '../settings-row'

type Entry = any

interface List {
  column: 'custom_taxes' | 'payment_terms' | 'expense_categories'
  /** Begins the ids of its table, form and message line. */
  name: 'tax' | 'term' | 'expcat'
  /** What the form says. It throws what is missing. */
  entered(): Entry
  /**
   * Gives the cells before the last one; drawList adds that itself, with the delete button.
   */
  cells(entry: Entry): Markup
  added: string
  none: string
}

const typed = (id: string) => $<HTMLInputElement>(id)!.value.trim()

function required(id: string, otherwise: string): string {
  const text = typed(id)
  if (!text) throw new Error(otherwise)
  return text
}

const LISTS: List[] = [
  {
    column: 'custom_taxes',
    name: 'tax',
    entered: () => ({
      name: required('tax-name', 'Enter a name and rate.'),
      // Quebec's has three decimals, and documents charge what stands here.
      pct: Number(required('tax-pct', 'Enter a name and rate.')),
    }),
    cells: ({ name, pct }) => html`<td><b data-no-tr>${name}</b></td><td class="num">${figure(pct)}%</td>`,
    added: 'Tax added ✓',
    none: 'No custom taxes yet.',
  },
  {
    column: 'payment_terms',
    name: 'term',
    // A fraction of a day is cut off and not rounded: 30.9 becomes 30.
    entered: () => ({
      label: required('term-label', 'Enter a label and days.'),
      days: Math.trunc(Number(required('term-days', 'Enter a label and days.'))),
    }),
    cells: ({ label, days }) => html`<td><b>${label}</b></td><td class="num">${days} days</td>`,
    added: 'Term added ✓',
    none: 'No payment terms yet.',
  },
  {
    column: 'expense_categories',
    name: 'expcat',
    entered: () => required('expcat-name', 'Enter a category name.'),
    cells: (name) => html`<td><b data-no-tr>${name}</b></td>`,
    added: 'Category added ✓',
    none: 'Using the default categories. Add your own below, or load the defaults to edit them.',
  },
]

export function wireLists(businessShown: () => string): void {
  for (const list of LISTS) {
    const form = $<HTMLFormElement>(`${list.name}-form`)!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      busy(form.querySelector('.btn'), () => add(list, businessShown()))
    })
  }
}

export function drawLists(business: string): void {
  for (const list of LISTS) drawList(list, business)
}

/** What the tables show. The settings may have been read again since. */
const drawn = new Map<List, Entry[]>()

function drawList(list: List, business: string): void {
  const entries = entriesOf(list, settingsOf(business))
  // The position in this array is what the delete button carries, so the two have to come from the
  // same drawing.
  drawn.set(list, entries)
  const rows = entries.map((entry, at) => {
    const button = html`<button type="button" class="mini danger" data-do="remove" data-${list.name}del="${at}" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
    return html`<tr>${list.cells(entry)}<td><div class="acts">${WF.perm?.canMoney !== false && button}</div></td></tr>`
  })
  draw($(`${list.name}-list`), rows.length ? html`${rows}` : html`<tr><td colspan="3">${list.none}</td></tr>`)
}

/** What was sent last to each list and never answered: it may be stored. */
const unanswered = new Map<List, Entry>()

async function add(list: List, business: string): Promise<void> {
  const isStored = await change(list, business, (all) => {
    // Runs within the change, so a missing field throws before anything is saved and its text ends
    // up in the message line of the form.
    const entry = list.entered()
    // Recognises a second try. Say a tax was stored but the answer got lost: sent again, it equals
    // the noted entry and is found in the list just read, which then stays as it is. If it isn't
    // found there, the first try didn't arrive and the entry is added now.
    const isAgain = isSame(unanswered.get(list), entry)
    if (isAgain && all.some((other) => isSame(other, entry))) return all
    // Applies to categories alone, as the other entries are objects. The comparison is exact, so
    // "Fuel" and "fuel" count as two.
    if (typeof entry === 'string' && all.includes(entry)) throw new Error('Already in the list.')
    // Noted before the save, since a save that gets no answer never reaches the code after it.
    // Only a confirmed one clears the note.
    unanswered.set(list, entry)
    return [...all, entry]
  })
  if (!isStored) return
  unanswered.delete(list)
  $<HTMLFormElement>(`${list.name}-form`)!.reset()
  say(`${list.name}-msg`, list.added, 'ok')
}

/** Takes an entry away by its button. */
export async function removeEntry(business: string, { dataset }: HTMLElement): Promise<void> {
  // The name of the attribute tells the list and its value the position: data-taxdel="2" is the
  // third tax drawn.
  const list = LISTS.find(({ name }) => dataset[`${name}del`] !== undefined)!
  // Looked up in what was drawn, because the stored list may have changed since and the same
  // position could mean another entry. The text form is needed as the list is read anew and its
  // objects are different ones.
  const entry = JSON.stringify(drawn.get(list)![Number(dataset[`${list.name}del`])])
  await change(list, business, (all) => {
    // Takes out the first match only, so of two equal entries one stays. If the entry is gone
    // already, the position is -1, which no place equals, and the list remains whole.
    const at = all.findIndex((other) => JSON.stringify(other) === entry)
    return all.filter((_other, place) => place !== at)
  })
}

/** Puts the industry's own categories, or else the usual ones, in the place of the list. */
export async function loadDefaults(business: string): Promise<void> {
  const ofIndustry = _packExpCats()
  // Relies on the categories being third in LISTS. The current entries are ignored, so the
  // defaults replace them and aren't added to them.
  const isStored = await change(LISTS[2]!, business, () => ofIndustry ?? [...DEFAULT_EXP_CATS])
  if (!isStored) return
  const whose = ofIndustry ? `${currentPack().name} default` : 'Default'
  say('expcat-msg', `${whose} categories loaded ✓`, 'ok')
}

/** One change after another, each to the list as it is stored by then: nobody's entry gets lost. */
async function change(list: List, business: string, next: (all: Entry[]) => Entry[]): Promise<boolean> {
  const message = `${list.name}-msg`
  say(message)
  try {
    // Reading and writing share one turn, or two quick changes could start from the same array and
    // the later would undo the earlier. The key holds business and column, so other lists needn't
    // wait.
    await inTurn(`settings ${business} ${list.column}`, async () => {
      const { data, error } = await readSettings(business)
      if (error) throw new Error(whyUnsaved('list', error))
      const saved = await saveSettings(business, { [list.column]: next(entriesOf(list, data)) })
      if (saved.error) throw new Error(whyUnsaved('list', saved.error))
    })
  } catch (error) {
    say(message, (error as Error).message, 'err')
    return false
  }
  drawList(list, business)
  if (list.column === 'expense_categories') window.__reloadExpCats?.()
  return true
}

function entriesOf({ column }: List, settings: Partial<SettingsRow> | null): Entry[] {
  const entries = settings?.[column]
  // No row, an empty column and a value of another shape all count as an empty list, so callers
  // can spread and search without asking.
  return Array.isArray(entries) ? entries : []
}
