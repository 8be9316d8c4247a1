import { optionLabel } from '../../../business/estimate-options'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { invMoney } from '../../../core/format'
import { entered } from '../../../core/number-fields'
import { $ } from '../../../core/page'
import { offer } from '../../fields'
import { readLines } from '../../form/lines'
import { priceLines, showProfit } from '../../form/pricing'
import { nameTaxes } from '../../form/taxes'
import type { DraftOption } from './draft'
import { answerLines, beginLine, fillLines, followCatalogue } from './lines'
import { ratesOf, totalsOfOption } from './row'
import { writing } from './writing'

/** The fields of an option beside its lines. */
const FIELDS: Record<Exclude<keyof DraftOption, 'items'>, string> = {
  label: 'eb-label',
  disc: 'eb-disc',
  gstRate: 'eb-gst-rate',
  pstRate: 'eb-pst-rate',
  ship: 'eb-ship',
  adj: 'eb-adj',
}

const place = () => $('eb-options')!
const cards = () => [...place().querySelectorAll<HTMLElement>('.eb-opt')]
const part = (card: HTMLElement, name: string) => card.querySelector<HTMLInputElement>(`.${name}`)!
const tableOf = (card: HTMLElement) => card.querySelector<HTMLTableSectionElement>('.eb-items')!

export function readOptions(): DraftOption[] {
  return cards().map(readOption)
}

/** The same without the rates that nobody has typed. */
export function typedOptions(): DraftOption[] {
  return cards().map((card) => {
    const rates = (['gstRate', 'pstRate'] as const).filter((name) => {
      const { value, dataset } = part(card, FIELDS[name])
      return value === dataset.offered
    })
    return { ...readOption(card), ...Object.fromEntries(rates.map((name) => [name, undefined])) }
  })
}

/** What each option comes to. */
export const totalsShown = () => cards().map((card) => part(card, 'eb-total').textContent)

function readOption(card: HTMLElement): DraftOption {
  const texts = Object.entries(FIELDS).map(([name, field]) => [name, entered(part(card, field))])
  return { ...Object.fromEntries(texts), items: readLines(tableOf(card)) }
}

export function fillOptions(options: Partial<DraftOption>[]): void {
  place().replaceChildren()
  for (const [at, option] of (options.length ? options : [{}]).entries()) addOption(option).dataset.before = String(at)
}

/** Where the option stands that had this place when the form was filled. Null when it is gone. */
export function placeNow(before: number | null): number | null {
  const at = cards().findIndex((card) => card.dataset.before === String(before))
  return at < 0 ? null : at
}

/** Adds an option, with the tax rates of the business and a blank line where it says nothing else. */
function addOption(option: Partial<DraftOption> = {}): HTMLElement {
  const fragment = $<HTMLTemplateElement>('eb-option')!.content.cloneNode(true) as DocumentFragment
  const card = fragment.querySelector<HTMLElement>('.eb-opt')!
  place().append(card)
  for (const [name, field] of Object.entries(FIELDS)) part(card, field).value = option[name as 'label'] ?? ''
  for (const name of ['gstRate', 'pstRate'] as const) {
    if (option[name] === undefined) part(card, FIELDS[name]).dataset.offered = ''
  }
  offerRates(card)
  fillLines(tableOf(card), option.items ?? [])
  recalc(card)
  nameOptions()
  return card
}

/** What the business charges this customer, by the fields for it. */
function ratesNow(): [field: string, rate: string][] {
  const { gst, pst } = salesTax(settingsOf(writing.business()), writing.customer)
  return [
    ['eb-gst-rate', String(gst)],
    ['eb-pst-rate', String(pst)],
  ]
}

/** Offers it where nobody typed another rate. */
function offerRates(card: HTMLElement): void {
  for (const [name, rate] of ratesNow()) offer(part(card, name), rate)
}

/** Each is called by its place until it has a name. */
function nameOptions(): void {
  for (const [at, card] of cards().entries()) {
    part(card, 'eb-label').placeholder = `${optionLabel(null, at)} name (e.g. Good / Better / Best)`
    part(card, 'eb-opt-del').hidden = cards().length < 2
  }
}

/** Works the money of an option out and shows it. */
function recalc(card: HTMLElement): void {
  const settings = settingsOf(writing.business())
  const option = readOption(card)
  const rates = salesTax(settings)
  const totals = totalsOfOption(option, priceLines(tableOf(card)), rates)
  const figures = {
    sub: totals.sub,
    'disc-amt': totals.disc,
    'gst-amt': totals.gst,
    'pst-amt': totals.pst,
    total: totals.total,
  }
  for (const [name, amount] of Object.entries(figures)) part(card, `eb-${name}`).textContent = invMoney(amount)
  nameTaxes(card, settings, ratesOf(option, rates))
  showProfit(part(card, 'eb-margin-row'), totals.earned, totals.cost)
}

export function applyCatalogue(): void {
  for (const card of cards()) followCatalogue(tableOf(card))
}

/** For another business: its taxes hold, and what was known of the catalogue before no longer counts. */
export function changeBusiness(): void {
  for (const row of place().querySelectorAll<HTMLElement>('.eb-items > tr')) row.dataset.cost = ''
  followRates()
}

/** Tells which rates of a stored estimate, or of one that is resumed, are those that its customer is charged. */
export function knowRates(customer: typeof writing.customer = null): void {
  writing.customer = customer
  for (const [name, rate] of ratesNow()) {
    for (const card of cards()) if (part(card, name).value === rate) part(card, name).dataset.offered = rate
  }
  followRates()
}

/** Another business or customer is charged other taxes. */
export function followRates(): void {
  for (const card of cards()) {
    offerRates(card)
    recalc(card)
  }
}

export function answerOptions(): void {
  answerLines(place())
  const follow = ({ target }: Event) => {
    const card = (target as Element).closest<HTMLElement>('.eb-opt')
    if (card) recalc(card)
  }
  place().addEventListener('input', follow)
  place().addEventListener('change', follow)
  place().addEventListener('click', ({ target }) => {
    const card = (target as Element).closest<HTMLElement>('.eb-opt')
    if (!card) return
    if ((target as Element).closest('.eb-add-line')) beginLine(tableOf(card))
    if ((target as Element).closest('.eb-opt-del')) removeOption(card)
  })
  $('eb-add-opt')!.addEventListener('click', () => {
    part(addOption(), 'eb-label').focus()
    changed()
  })
}

function removeOption(card: HTMLElement): void {
  if (cards().length < 2) return
  const next = (card.nextElementSibling ?? card.previousElementSibling) as HTMLElement
  card.remove()
  nameOptions()
  part(next, 'eb-label').focus()
  changed()
}

function changed(): void {
  place().dispatchEvent(new Event('input', { bubbles: true }))
}
