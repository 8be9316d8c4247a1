import { logAudit } from '../business/audit'
import { busy } from '../core/busy'
import { changesTo, isSame } from '../core/changes'
import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { openDialog } from '../core/dialog'
import { draftsOf } from '../core/drafts'
import { explain, whyUnsaved } from '../core/failure'
import { hasChanged } from '../core/has-changed'
import { draw, safe } from '../core/html'
import type { Portion } from '../core/lists/portions'
import { type Listed, type Table as ListTable, table as listTable } from '../core/lists/table'
import { $, say } from '../core/page'
import { saveNew } from '../core/save-new'
import type { Database } from '../core/tables'
import { toast } from '../core/toast'
import { writeResilient } from '../core/tolerant-write'
import type { View } from '../core/view'
import { mountSectionToolbar, type SectionHandle } from './section-toolbars'

type Tables = Database['public']['Tables']
type Table = 'customers' | 'items'
type Whole<Name extends Table> = Tables[Name]['Row']

/** The form in which a record is written. */
export interface RecordForm<Name extends Table> {
  /** Listens to its fields, once. */
  wire(): void
  /** Runs when it was emptied for another record. */
  begin(business: string): void
  fill(record: Whole<Name>): void
  /** What it says, by column. Columns for which a page has no field are left out. */
  entered(): Partial<Whole<Name>>
}

interface Directory<Name extends Table, Row>
  extends Pick<Listed<Row>, 'source' | 'columns' | 'changed' | 'exported' | 'rowAs' | 'respond'> {
  table: Name
  /** "customer" */
  noun: string
  /** Begins the ids of its elements: "cu" has "cu-list", "cu-form" and "cu-msg". */
  prefix: string
  form: RecordForm<Name>
}

declare global {
  interface Window {
    /** Opens a record of a list in its form. */
    [edit: `__catEdit_${string}`]: ((record: { id: string }) => unknown) | undefined
  }
}

/** A list of records by name with the form that adds and changes them. */
export function catalogManager<Name extends Table, Row extends { id: string; name: string }>(
  directory: Directory<Name, Row>,
): ListTable<Row> {
  const { table, noun, prefix, form, source, respond, ...shown } = directory
  const [listId, formId, messageId] = ['list', 'form', 'msg'].map((part) => `${prefix}-${part}`) as [
    string,
    string,
    string,
  ]
  let section: SectionHandle | undefined
  /** The record that the form is about. One that isn't stored yet has its id all the same. */
  let subject: { id: string; stored?: Whole<Name> } = { id: uuid() }
  /** What an empty form says. */
  let blank: Partial<Whole<Name>> = {}
  /** The business that it was emptied for. */
  let begunFor = ''

  const records: ListTable<Row> = listTable<Row>({
    ...shown,
    id: `view-${table}`,
    body: listId,
    called: table,
    async source(business, asked) {
      if (business !== begunFor) turn()
      return business ? source(business, asked) : { rows: [], next: null }
    },
    sorted: { sort: 'by_name', up: true },
    search: 'Search…',
    empty: () => (records.business ? 'Nothing yet — click “+ Add new”.' : 'Choose a client above.'),
    respond: { edit, delete: remove, ...respond },
    wire,
  })

  const { keepDraft, offerDraft, clearDraft, watchDraft } = draftsOf<Partial<Whole<Name>>>({
    prefix,
    table,
    called: noun,
    business: () => records.business,
    isNew: () => !subject.stored,
    read: () => ({ id: subject.id, data: form.entered() }),
    isMeaningful: isWritten,
    restore({ id, data }) {
      begin({ id: id! })
      form.fill(data as Whole<Name>)
    },
  })

  function isWritten(entered: Partial<Whole<Name>>): boolean {
    return Object.keys(changesTo(blank, entered)).length > 0
  }

  function wire(): void {
    section = mountSectionToolbar({
      listId,
      revealIds: [formId],
      revealForm: true,
      addLabel: '+ Add new',
      onAdd: add,
    })
    form.wire()
    begin()
    watchDraft(formElement())
    formElement().addEventListener('submit', (event) => {
      event.preventDefault()
      busy(submitButton(), save)
    })
    window[`__catEdit_${listId}`] = ({ id }) => edit(id)
  }

  const formElement = () => $<HTMLFormElement>(formId)!
  const submitButton = () => formElement().querySelector<HTMLElement>('.btn')!

  /** What was typed for a new record and isn't saved yet is still there. */
  function add(): void {
    if (subject.stored) begin()
    say(messageId)
    section?.openForm?.()
    if (!isWritten(form.entered())) offerDraft()
    formElement().querySelector<HTMLElement>('input:checked, input, select')?.focus({ preventScroll: true })
  }

  async function edit(id: string): Promise<void> {
    const { data, error } = await supa
      .from(table as 'items')
      .select('*')
      .eq('id', id)
      .maybeSingle()
    if (error) return toast(`This ${noun} could not be opened: ${explain(error.message)}`)
    if (!data) return toast(`This ${noun} has been deleted meanwhile.`)
    const stored = data as unknown as Whole<Name>
    begin({ id, stored })
    form.fill(stored)
    say(messageId, 'Editing — change fields and click Update.')
    section?.openForm?.()
    $(`${prefix}-title`)!.focus({ preventScroll: true })
  }

  function begin(next: typeof subject = { id: uuid() }): void {
    keepDraft()
    subject = next
    begunFor = records.business
    formElement().reset()
    form.begin(records.business)
    blank = form.entered()
    $(`${prefix}-title`)!.textContent = `${next.stored ? 'Edit' : 'New'} ${noun}`
    submitButton().textContent = `${next.stored ? 'Update' : 'Add'} ${noun}`
  }

  /** The operator has chosen another business: what nobody has typed begins as it does there. */
  function turn(): void {
    if (subject.stored) return
    const typed = changesTo(blank, form.entered())
    begin()
    if (Object.keys(typed).length > 0) form.fill({ ...blank, ...typed } as Whole<Name>)
  }

  async function save(): Promise<void> {
    if (!records.business) return say(messageId, 'Choose a client first.', 'err')
    say(messageId, 'Saving…')
    const about = subject
    const entered = form.entered()
    if (!entered.name) return say(messageId, 'Name is required.', 'err')
    const { stored } = about
    const { error, id, dropped } = stored ? await change(stored, entered) : await insert(about.id, entered)
    if (error) return say(messageId, whyUnsaved(noun, error), 'err')
    if (table === 'customers') logAudit('customer', stored ? 'updated' : 'created', id, entered.name)
    // By now the form may be about another record.
    if (subject === about) {
      if (!stored) clearDraft()
      begin()
      section?.collapseForm?.()
    }
    toast(stored ? 'Updated ✓' : `Added ✓${dropped.length > 0 ? UNSTORED : ''}`)
    await records.load()
  }

  function insert(id: string, entered: Partial<Whole<Name>>) {
    return saveNew(table as 'items', { ...entered, id, owner: records.business })
  }

  /** Sends only what was changed: somebody else may have changed the rest since the form was opened. */
  async function change(stored: Whole<Name>, entered: Partial<Whole<Name>>) {
    const { id } = stored
    const changes = changesTo(stored, entered)
    if (Object.keys(changes).length === 0) return { error: null, id, dropped: [] }
    if ('bundle_items' in changes) {
      const { data: now, error } = await supa.from('items').select('bundle_items').eq('id', id).maybeSingle()
      // An earlier try whose answer got lost may have stored it.
      const known = [stored, changes].map((item) => (item as Whole<'items'>).bundle_items)
      const isChanged = now && !known.some((components) => isSame(now.bundle_items, components))
      if (error || isChanged) return { error: error ?? { message: REPACKED }, id, dropped: [] }
    }
    const written = await writeResilient(table, changes, { id, attempts: 12 })
    const isGone = !written.error && !written.id
    return { ...written, id, error: isGone ? { message: GONE } : written.error }
  }

  async function remove(id: string, { rows }: Portion<Row>): Promise<boolean> {
    const { name } = rows.find((record) => record.id === id)!
    const note = `“${name}” goes from your ${table}. Documents that name it stay as they are.`
    if (!(await openDialog({ title: 'Delete this entry?', note, okText: 'Delete', danger: true }))) return false
    const answer = await supa
      .from(table as 'items')
      .delete()
      .eq('id', id)
      .select('id')
    if (answer.error) throw new Error(answer.error.message)
    if ((await hasChanged(answer)) && table === 'customers') {
      logAudit('customer', 'deleted', id, name, null, records.business)
    }
    // The form can't change what is gone.
    if (subject.id === id) begin()
    return true
  }

  return records
}

/** Shows the records of the business that is chosen among those offered. */
export function openChosen(records: View<unknown>, pickerId: string, options: string): Promise<void> {
  const picker = $<HTMLSelectElement>(pickerId)!
  const follow = () => records.open(picker.value)
  draw(picker, safe(options))
  picker.addEventListener('change', follow)
  return follow()
}

const UNSTORED = " — note: some advanced fields aren't stored yet (finish database setup to capture them all)"
const GONE = 'Nothing was saved: it has been deleted, or you may not change it.'
const REPACKED =
  'Nothing was saved: somebody else has changed what this package holds meanwhile. Open it again from the list and make your change there.'
