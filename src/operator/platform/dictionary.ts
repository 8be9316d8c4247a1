/*
 * Keeps the list of global SKUs: it reads and shows them, saves one from the form and deletes one
 * after a question. Saving ends in a fresh load, so the table and the count beside it come from
 * the server and not from what was typed. The health pane comes in through beginEntry, which opens
 * the warehouse tab and puts a missed barcode into the same form.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtCount } from '../../core/format'
import { html } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { openTab } from './tabs'

interface Sku {
  id: string
  barcode: string
  name: string
  category: string | null
}

const list = heldTable<Sku>({
  body: 'gsku-list',
  called: 'global SKUs',
  columns: [
    {
      head: 'Barcode',
      text: ({ barcode }) => barcode,
      cell: ({ barcode }) => html`<code>${barcode}</code>`,
      as: 'ac-title',
      sort: 'barcode',
    },
    { head: 'Part', text: ({ name }) => name, cell: ({ name }) => html`<b>${name}</b>`, sort: 'name' },
    { head: 'Category', text: ({ category }) => category, sort: 'category' },
    {
      head: '',
      // The data-do value is the key under which the view's respond names the handler, here
      // remove.
      cell: () =>
        html`<div class="acts"><button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div>`,
    },
  ],
  search: 'Filter barcodes or parts…',
  empty: 'No global SKUs yet — add one above.',
})

/** The goods that every business's scanner knows, also where the business itself doesn't. */
export const dictionary = view<Sku[]>({
  id: 'pl-gskus',
  ofRecord: true,
  unread: 'The dictionary could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('list_global_skus')
    if (error) throw new Error(error.message)
    return data as unknown as Sku[]
  },
  draw(all) {
    list.show(all)
    // The warehouse view writes its own global_skus count into this same place. Setting it here
    // too lets the figure follow a save, which reloads this view but not that one.
    $('pw-gsku')!.textContent = fmtCount(all.length)
  },
  respond: { delete: remove },
})

export function wireDictionary(): void {
  onSubmit('gsku-form', save)
  // What was said of the last one doesn't hold for what is typed now.
  $('gsku-form')?.addEventListener('input', () => say('gsku-msg'))
}

/**
 * Trims before it checks, so a barcode or name of nothing but spaces is refused without a request.
 * On failure the form keeps its contents for another try.
 */
async function save(form: HTMLFormElement): Promise<void> {
  const [p_barcode, p_name, p_category] = ['code', 'name', 'cat'].map((name) =>
    $<HTMLInputElement>(`gsku-${name}`)!.value.trim(),
  ) as [string, string, string]
  if (!p_barcode || !p_name) return say('gsku-msg', 'Barcode and part name are required.', 'err')
  // An empty category goes out as undefined and is thus left out of the request; the stored
  // category is then null.
  const { error } = await supa.rpc('upsert_global_sku', { p_barcode, p_name, p_category: p_category || undefined })
  if (error) return say('gsku-msg', `Couldn't save: ${explain(error.message)}`, 'err')
  form.reset()
  // Neither reset() nor setting a value from code fires an input event, so the listener that
  // clears the message leaves this one standing until somebody types.
  say('gsku-msg', 'Saved ✓', 'ok')
  await dictionary.load()
}

/**
 * Resolves to true only when the deletion went through; a declined question and a failed request
 * both give false, the latter with a toast.
 */
async function remove(id: string): Promise<boolean> {
  if (!(await openDialog({ title: 'Remove this global SKU?', okText: 'Remove', danger: true }))) return false
  const { error } = await supa.rpc('delete_global_sku', { p_id: id })
  if (error) toast(`Couldn't remove: ${explain(error.message)}`)
  return !error
}

/** Begins the entry of a code that somebody has scanned in vain. */
export function beginEntry(barcode: string): void {
  // Has to come first: a field in a hidden pane can't take the focus.
  openTab('warehouse')
  // Cleared by hand, because filling in the barcode below fires no input event.
  say('gsku-msg')
  $<HTMLInputElement>('gsku-code')!.value = barcode
  const name = $('gsku-name')!
  // Focusing would otherwise jump to the field at once and spoil the smooth scroll that follows.
  name.focus({ preventScroll: true })
  name.scrollIntoView({ behavior: 'smooth', block: 'center' })
}
