import { startsTaxed } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { $ } from '../../../core/page'
import { type Item, mountItemPicker } from '../../pickers/items'
import { componentsOf, isKnown, type KnownItem, knownItem, learnItem } from './catalogue'
import type { DraftLine } from './draft'
import { writing } from './writing'

type Row = HTMLTableRowElement

export const lineRows = (): Row[] => [...$<HTMLTableSectionElement>('ib-items')!.rows]

export function readLines(): (DraftLine & { cost: string })[] {
  return lineRows().map((row) => ({
    desc: control(row, 'd').value,
    description: control(row, 'desc').value,
    qty: control(row, 'q').value,
    rate: control(row, 'r').value,
    gst: control(row, 'lgst').checked,
    pst: control(row, 'lpst').checked,
    cost: row.dataset.cost ?? '',
  }))
}

export function fillLines(lines: Partial<DraftLine>[]): void {
  $('ib-items')!.replaceChildren()
  if (!lines.length) addLine()
  for (const line of lines) fillLine(addLine(), line)
}

/** Adds a blank line. Whether it starts taxed is up to the business. */
function addLine(): Row {
  const template = $<HTMLTemplateElement>('ib-line')!
  const row = (template.content.cloneNode(true) as DocumentFragment).querySelector('tr')!
  $('ib-items')!.append(row)
  control(row, 'lgst').checked = startsTaxed(settingsOf(writing.business()))
  mountItemPicker(control(row, 'd'), {
    owner: writing.business,
    allowCreate: true,
    onCreated: learnItem,
    onSelect: (item) => takeItem(row, item),
  })
  return row
}

/** Answers what happens in the table. Whatever changes it without typing says so with an input event, too. */
export function answerLines(): void {
  const table = $('ib-items')!
  table.addEventListener('focusin', ({ target }) => {
    if ((target as Element).matches('.ib-q, .ib-r')) (target as HTMLInputElement).select()
  })
  table.addEventListener('change', ({ target }) => {
    if ((target as Element).matches('.ib-d')) takeKnown(target as HTMLInputElement)
  })
  table.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest('.ib-del') && (target as Element).closest('tr')
    if (row) removeLine(row)
  })
  $('ib-add')!.addEventListener('click', () => {
    const row = addLine()
    changed()
    control(row, 'd').focus()
  })
}

/** Marks the names that the catalogue will learn. */
export function markNewItems(): void {
  for (const row of lineRows()) markNew(control(row, 'd'))
}

export function markNew(field: HTMLInputElement): void {
  const isNew = !isKnown(field.value)
  field.classList.toggle('new', isNew)
  field.title = isNew ? "New item — it'll be added to your catalog when you save." : ''
}

function removeLine(row: Row): void {
  const next = (row.nextElementSibling ?? row.previousElementSibling)?.querySelector<HTMLElement>('.ib-del')
  row.remove()
  changed()
  // Whoever works by keyboard stays in the table.
  ;(next ?? $('ib-add'))?.focus()
}

function takeItem(row: Row, item: Item): void {
  const components = componentsOf(item)
  if (components.length) {
    for (const [place, component] of components.entries()) {
      learnItem({ name: component.desc, rate: Number(component.rate), ...flags(component) })
      fillLine(place ? addLine() : row, component)
    }
    changed()
    return
  }
  takeFacts(row, item)
  const detail = control(row, 'desc')
  if (item.description && !detail.value.trim()) detail.value = item.description
  markNew(control(row, 'd'))
  changed()
}

/** A name that was typed in full counts like one that was picked. */
function takeKnown(field: HTMLInputElement): void {
  const item = knownItem(field.value)
  if (!item) return
  takeFacts(field.closest('tr')!, item)
  changed()
}

/** The price, cost and taxes of an item. What it leaves open stays as it is in the line. */
function takeFacts(row: Row, { rate, cost_price, is_gst_eligible: gst, is_pst_eligible: pst }: KnownItem): void {
  if (rate != null) control(row, 'r').value = String(rate)
  row.dataset.cost = String(cost_price ?? '')
  if (gst != null) control(row, 'lgst').checked = gst
  if (pst != null) control(row, 'lpst').checked = pst
}

function fillLine(row: Row, { desc, description, qty, rate, gst, pst, cost }: Partial<DraftLine> & { cost?: string }) {
  control(row, 'd').value = desc ?? ''
  control(row, 'desc').value = description ?? ''
  control(row, 'q').value = qty || '1'
  control(row, 'r').value = rate || '0'
  control(row, 'lgst').checked = Boolean(gst)
  control(row, 'lpst').checked = Boolean(pst)
  row.dataset.cost = cost ?? ''
  markNew(control(row, 'd'))
}

function flags({ gst, pst }: DraftLine) {
  return { is_gst_eligible: gst, is_pst_eligible: pst }
}

function changed(): void {
  $('ib-items')!.dispatchEvent(new Event('input', { bubbles: true }))
}

function control(row: Row, name: string): HTMLInputElement {
  return row.querySelector<HTMLInputElement>(`.ib-${name}`)!
}
