import { amountIn } from '../../core/money'
import { entered } from '../../core/number-fields'
import { $ } from '../../core/page'
import { offer } from '../fields'
import { type Item, mountItemPicker } from '../pickers/items'
import { componentsOf, type KnownItem, knownItem, learnItem, packageLines } from './catalogue'
import type { DraftLine } from './line'

type Table = HTMLTableSectionElement
type Row = HTMLTableRowElement

/** What the lines of an invoice and those of an estimate have of their own. */
export interface LineRules {
  /** Id of the template of a row. */
  template: string
  business: () => string
  /** The taxes that a new line begins with. */
  taxes: () => { gst: boolean; pst: boolean }
  isKnown: (name: string) => boolean
  /** What is said of a name that isn't. */
  unknown: string
  /** Names to offer beside the catalogue's. */
  usual?: (text: string) => string[]
}

export const lineRows = (table: Table): Row[] => [...table.rows]

export function readLines(table: Table): (DraftLine & { cost: string })[] {
  return lineRows(table).map((row) => ({
    desc: control(row, 'd').value,
    description: control(row, 'desc').value,
    qty: entered(control(row, 'q')),
    rate: entered(control(row, 'r')),
    gst: control(row, 'lgst').checked,
    pst: control(row, 'lpst').checked,
    cost: row.dataset.cost ?? '',
    ...(row.dataset.bills && { bills: row.dataset.bills }),
  }))
}

/** The ids of the items in the lines within, as long as nobody has changed their names. */
export const itemsIn = (place: HTMLElement): string[] =>
  [...place.querySelectorAll('tr')].flatMap(({ dataset }) => dataset.item || [])

const TAXES = ['gst', 'pst'] as const

const tickOf = (row: Row, tax: 'gst' | 'pst') => control(row, `l${tax}`)

/** Whether it is as the business begins its lines. */
const isUsual = ({ checked, dataset }: HTMLInputElement) => dataset.offered === String(checked)

/** The same without the ticks that nobody has set: whoever goes on tomorrow goes by what the business charges then. */
export function typedLines(table: Table): Partial<DraftLine>[] {
  return readLines(table).map((line, at) => {
    const usual = TAXES.filter((tax) => isUsual(tickOf(table.rows[at]!, tax)))
    return { ...line, ...Object.fromEntries(usual.map((tax) => [tax, undefined])) }
  })
}

export function linesBy({ template, business, taxes, isKnown, unknown, usual }: LineRules) {
  /** Fields whose names nobody knew when they were typed. */
  const early = new WeakSet<HTMLInputElement>()

  function fillLines(table: Table, lines: Partial<DraftLine>[]): void {
    table.replaceChildren()
    if (!lines.length) addLine(table)
    for (const line of lines) fillLine(addLine(table), line)
  }

  function addLine(table: Table): Row {
    const row = ($<HTMLTemplateElement>(template)!.content.cloneNode(true) as DocumentFragment).querySelector('tr')!
    table.append(row)
    for (const tax of TAXES) tickOf(row, tax).dataset.offered = 'false'
    followTaxes(table)
    mountItemPicker(control(row, 'd'), {
      owner: business,
      allowCreate: true,
      rate: () => (amountIn(control(row, 'r').value) ? control(row, 'r').value : ''),
      usual,
      onSelect: (item) => takeItem(row, item),
    })
    return row
  }

  /** Ticks that neither a person nor an item has set are as the business charges by now. */
  function followTaxes(table: Table): void {
    const usual = taxes()
    for (const row of lineRows(table)) {
      for (const tax of TAXES) {
        const tick = tickOf(row, tax)
        if (!isUsual(tick)) continue
        tick.checked = usual[tax]
        tick.dataset.offered = String(usual[tax])
      }
    }
  }

  /** Somebody who asks for a line goes on to type it. */
  function beginLine(table: Table): void {
    const row = addLine(table)
    changed(table)
    control(row, 'd').focus()
  }

  /** Answers what happens in the tables within. Whatever changes them without typing says so with an input event, too. */
  function answerLines(place: HTMLElement): void {
    place.addEventListener('focusin', ({ target }) => {
      if ((target as Element).matches('.ib-q, .ib-r')) (target as HTMLInputElement).select()
    })
    place.addEventListener('input', ({ target }) => {
      if (!(target as Element).matches('.ib-d')) return
      delete (target as Element).closest('tr')!.dataset.item
      markNew(target as HTMLInputElement)
    })
    place.addEventListener('change', ({ target }) => {
      if ((target as Element).matches('.ib-d')) takeKnown(target as HTMLInputElement)
    })
    place.addEventListener('click', ({ target }) => {
      const row = (target as Element).closest('.ib-del') && (target as Element).closest('tr')
      if (row) removeLine(row)
    })
  }

  function markNew(field: HTMLInputElement): void {
    early.delete(field)
    const isNew = !isKnown(field.value)
    field.classList.toggle('new', isNew)
    field.title = isNew ? unknown : ''
  }

  /**
   * For when the catalogue has been read: fills in what was typed before that, and marks the names that it lacks. Prices that it had
   * filled in follow it.
   */
  function followCatalogue(table: Table): void {
    for (const row of lineRows(table)) {
      const field = control(row, 'd')
      const waits = early.has(field) && !amountIn(control(row, 'r').value)
      markNew(field)
      if (waits) takeKnown(field)
      if (!row.dataset.item) continue
      // Another business has an item of its own under that name.
      const item = knownItem(business(), row.dataset.item) ?? knownItem(business(), field.value)
      row.dataset.item = item?.id ?? row.dataset.item
      if (item?.rate != null) offer(control(row, 'r'), String(item.rate))
    }
  }

  function takeItem(row: Row, item: Item): void {
    if (item.id) learnItem(business(), item)
    const table = row.parentElement as Table
    const components = componentsOf(item)
    for (const component of components) learnItem(business(), itemOf(component))
    if (components.length) {
      for (const [place, line] of packageLines(item, components).entries()) fillLine(place ? addLine(table) : row, line)
    } else takeFacts(row, item)
    changed(table)
  }

  /** A name that was typed in full counts like one that was picked. */
  function takeKnown(field: HTMLInputElement): void {
    const row = field.closest('tr')!
    // What was picked isn't looked up again when the field is left: another item may have the same name.
    if (row.dataset.item !== undefined) return
    const item = knownItem(business(), field.value)
    if (!item) return void early.add(field)
    takeFacts(row, item)
    changed(row.parentElement as Table)
  }

  /** Price, cost, taxes and description of an item. What it leaves open stays as it is in the line, as do words typed there. */
  function takeFacts(row: Row, item: KnownItem): void {
    const { id, rate, description, cost_price, is_gst_eligible: gst, is_pst_eligible: pst } = item
    row.dataset.item = id ?? ''
    if (rate != null) control(row, 'r').value = control(row, 'r').dataset.offered = String(rate)
    row.dataset.cost = String(cost_price ?? '')
    setTaxes(row, { gst, pst })
    const detail = control(row, 'desc')
    if (description && !detail.value.trim()) detail.value = description
    markNew(control(row, 'd'))
  }

  function fillLine(row: Row, line: Partial<DraftLine> & { cost?: string; item?: string }): void {
    const { desc, description, qty, rate, gst, pst, cost, item, bills } = line
    control(row, 'd').value = desc ?? ''
    control(row, 'desc').value = description ?? ''
    control(row, 'q').value = qty || '1'
    const price = control(row, 'r')
    price.value = rate || '0'
    if (item) price.dataset.offered = price.value
    else delete price.dataset.offered
    row.dataset.item = item ?? ''
    setTaxes(row, { gst, pst })
    row.dataset.cost = cost ?? ''
    if (bills) row.dataset.bills = bills
    markNew(control(row, 'd'))
  }

  return { fillLines, beginLine, answerLines, followCatalogue, followTaxes }
}

/** What nobody says of a tax leaves its tick as it is. */
function setTaxes(row: Row, taxes: { gst?: boolean | null; pst?: boolean | null }): void {
  for (const tax of TAXES) {
    if (taxes[tax] == null) continue
    tickOf(row, tax).checked = taxes[tax]
    delete tickOf(row, tax).dataset.offered
  }
}

function removeLine(row: Row): void {
  const table = row.parentElement as Table
  const next = (row.nextElementSibling ?? row.previousElementSibling)?.querySelector<HTMLElement>('.ib-del')
  row.remove()
  changed(table)
  // Whoever works by keyboard stays in the table, or goes on to the button that adds a line to it.
  ;(next ?? (table.parentElement!.nextElementSibling as HTMLElement | null))?.focus()
}

function itemOf({ desc, description, rate, gst, pst, cost }: DraftLine & { cost: string }): KnownItem {
  return {
    name: desc,
    description,
    rate: Number(rate),
    cost_price: cost ? Number(cost) : null,
    is_gst_eligible: gst,
    is_pst_eligible: pst,
  }
}

function changed(table: Table): void {
  table.dispatchEvent(new Event('input', { bubbles: true }))
}

function control(row: Row, name: string): HTMLInputElement {
  return row.querySelector<HTMLInputElement>(`.ib-${name}`)!
}
