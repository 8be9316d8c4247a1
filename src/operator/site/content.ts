/*
 * Lets an operator edit the stored texts of the public website, one field for each row of
 * site_content. The view reads the rows, draws a field for each and then fills them. A field's
 * defaultValue holds what was last known to be stored and its value what is typed, so a difference
 * between the two marks an edit. Saving relies on this to tell its own changes from those made
 * elsewhere, then writes all fields at once.
 */
import { actingPerson, logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { GROUPS, type Group } from './texts'

interface Text {
  key: string
  value: string | null
}

/**
 * Shared by the view and by save, which reads again just before it writes.
 */
const readTexts = () => supa.from('site_content').select('key, value').order('key')

const content = view<Text[]>({
  id: 'view-content',
  ofRecord: true,
  unread: 'The texts of the website could not be loaded.',
  async read() {
    const { data, error } = await readTexts()
    if (error) throw new Error(error.message)
    return data
  },
  draw(texts) {
    // Fields that are there already stay, with what is being typed in them.
    if (texts.some(({ key }) => !fieldOf(key))) draw($('cms-fields'), html`${groupsOf(texts).map(groupPanel)}`)
    // Without rows the check above finds no missing field, so the empty panel needs a case of its
    // own.
    if (!texts.length) draw($('cms-fields'), html`<p class="empty">No editable content yet.</p>`)
    texts.forEach(fill)
    $<HTMLButtonElement>('cms-save')!.disabled = !texts.length
  },
  blank: () => $('cms-fields')!.replaceChildren(),
  wire(element) {
    $('cms-save')!.addEventListener('click', () => busy($('cms-save'), save))
    // The message about the last save no longer fits once something is typed.
    element.addEventListener('input', () => say('cms-msg'))
  },
})

/** The texts that the public website lets its owner change. */
export function startContent(): void {
  lazyView('cms-fields', () => content.open(''))
}

type Field = HTMLInputElement | HTMLTextAreaElement

/**
 * The id is made from the key as groupPanel makes it; the two must stay alike.
 */
const fieldOf = (key: string) => $<Field>(`cms-text-${key}`)

function fill({ key, value }: Text): void {
  const field = fieldOf(key)
  // The value is set first and counts as changed from then on, so a later change of defaultValue
  // alone leaves the visible text as it is.
  if (field) field.defaultValue = field.value = value ?? ''
}

/** The known texts in their groups, and what else is stored after them. */
function groupsOf(texts: Text[]): Group[] {
  const stored = new Set(texts.map(({ key }) => key))
  // Set.delete returns true if the key was there, so this one filter keeps the stored texts and
  // also takes them out of the set. What remains afterwards is "Other", which is why it has to be
  // built second.
  const groups = GROUPS.map(({ heading, texts }) => ({ heading, texts: texts.filter(([key]) => stored.delete(key)) }))
  const other = { heading: 'Other', texts: [...stored].map((key): [string, string] => [key, key]) }
  return [...groups, other].filter(({ texts }) => texts.length)
}

/**
 * The fields are drawn empty and get their texts from fill. An HTML parser would drop a line break
 * at the start of a textarea; setting its value keeps it.
 */
function groupPanel({ heading, texts }: Group): Markup {
  return html`<section class="panel">
    <header><h2>${heading}</h2></header>
    <div class="grid" style="--cols: 1">${texts.map(
      ([key, label, isLong]) =>
        html`<div class="field"><label for="cms-text-${key}">${label}</label>${
          isLong
            ? html`<textarea id="cms-text-${key}" name="${key}" rows="3"></textarea>`
            : html`<input id="cms-text-${key}" name="${key}" autocomplete="off">`
        }</div>`,
    )}</div>
  </section>`
}

async function save(): Promise<void> {
  say('cms-msg', 'Saving…')
  const fields = [...$('cms-fields')!.querySelectorAll<Field>('[name]')]
  const stored = await readTexts()
  // Without a fresh reading, old texts could overwrite newer ones, so nothing is written.
  if (stored.error) return say('cms-msg', `Couldn't save: ${explain(stored.error.message)}`, 'err')
  // What another page has saved meanwhile stays, unless it was written anew here.
  stored.data.filter(({ key }) => fieldOf(key)?.value === fieldOf(key)?.defaultValue).forEach(fill)
  const stamp = { updated_at: new Date().toISOString(), updated_by: actingPerson() }
  // Taken after the fresh texts were filled in, so unedited fields send what is stored now. A
  // field that was edited here wins over a change made elsewhere.
  const texts = fields.map(({ name, value }) => ({ key: name, value, ...stamp }))
  const { error } = await supa.from('site_content').upsert(texts)
  if (error) return say('cms-msg', `Couldn't save: ${explain(error.message)}`, 'err')
  // What was typed meanwhile is still to be saved.
  for (const [at, field] of fields.entries()) field.defaultValue = texts[at]!.value
  void logAdmin('saved', 'site_content', null, `${texts.length} fields`)
  say('cms-msg', 'Saved ✓ — already live. Refresh the marketing site to see it.', 'ok')
}
