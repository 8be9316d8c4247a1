import { busy } from '../../../core/busy'
import { uuid } from '../../../core/device/ids'
import { explain } from '../../../core/failure'
import { draw, html, type Markup } from '../../../core/html'
import type { Held } from '../../../core/lists/held'
import { showPortion } from '../../../core/lists/portion'
import { $, say } from '../../../core/page'
import { saveNew } from '../../../core/save-new'
import type { Database } from '../../../core/tables'
import { toast } from '../../../core/toast'
import { type View, view } from '../../../core/view'
import { projects } from '../projects'
import { empty } from './begun'
import { current, currentId, partOf, telling } from './current'

type Tables = Database['public']['Tables']

/** What is read anew for each project that is opened. */
export const sections: { open(job: string): unknown }[] = []

interface Section<Row> {
  /** The panel that holds it, and the body of its table. */
  id: string
  list: string
  /** Says that there are none yet. */
  none?: string
  unread: string
  read(job: string): Promise<Row[]>
  row?(record: Row): Markup
  /** Draws its rows in place of `row` and `none`, where there may be many. */
  table?: Held<Row>
  /** Draws whatever else follows from them. */
  draw?(records: Row[]): void
  /** What the buttons of a row do with its record. One that answers true has changed the list. */
  respond: Record<string, (record: Row, control: HTMLElement) => unknown>
  wire?(): void
}

/** A list of the open project: its records, what can be done with them, and the form that adds one. */
export function section<Row extends { id: string }>(declared: Section<Row>): View<Row[]> {
  const { id, list, none, unread, read, row, table, respond, wire } = declared
  const told = (text: unknown) => draw($(list), html`<tr data-nohit><td colspan="9">${text}</td></tr>`)
  const records = view<Row[]>({
    id: partOf(id),
    ofRecord: true,
    unread,
    read,
    draw(all) {
      declared.draw?.(all)
      if (table) return table.show(all)
      if (!all.length) return told(none)
      draw($(list), html`${all.map(row!)}`)
      showPortion($(list)!)
    },
    blank: () => told('—'),
    respond: Object.fromEntries(
      Object.entries(respond).map(([name, act]) => [
        name,
        (record: string, all: Row[], control: HTMLElement) => act(all.find((one) => one.id === record)!, control),
      ]),
    ),
    wire,
  })
  sections.push({
    open(job) {
      if (job !== records.business) told(html`<span class="sk"></span>`)
      return records.open(job)
    },
  })
  return records
}

interface Adding<Name extends keyof Tables> {
  table: Name
  /** What the form holds, or nothing while that is no record yet. */
  entered(): Partial<Tables[Name]['Insert']> | null
  /** The fields that are empty for the next one. */
  clear: string[]
  /** Where it tells how it went; without it only a failure is told. */
  line?: string
  done?: string
}

/** Lets a form add a record to the open project. */
export function adds<Name extends keyof Tables & string>(
  form: string,
  list: () => Pick<View<unknown>, 'load'>,
  { table, entered, clear, line = '', done }: Adding<Name>,
): void {
  // The record has its id before it is sent, and another project gets another one.
  let draft = { job: '', id: '' }
  const add = async () => {
    const fields = entered()
    if (!fields) return
    const sent = clear.map(typed)
    const job_id = currentId()
    const tell = telling(line, { id: job_id, name: current()?.name ?? '' })
    if (draft.job !== job_id) draft = { job: job_id, id: uuid() }
    say(line)
    const row = { ...fields, id: draft.id, employer: projects.business, job_id } as Tables[Name]['Insert'] & {
      id: string
    }
    const { error } = await saveNew(table, row)
    if (error && line) return tell(explain(error.message), 'err')
    if (error) return toast(explain(error.message))
    if (draft.id === row.id) draft.job = ''
    // Somebody may be typing the next one already.
    for (const [at, field] of clear.entries()) empty(job_id, field, sent[at]!)
    tell(done, 'ok')
    await list().load()
  }
  $(form)!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($(form)!.querySelector('.btn'), add)
  })
}

/** What somebody typed into a field. */
export function typed(field: string): string {
  return $<HTMLInputElement | HTMLSelectElement>(field)!.value.trim()
}
