import type { Answers, Language } from './answers'
import { english, type Words } from './english'
import { french } from './french'

interface Named {
  label_en: string
  label_fr: string | null
}
export interface Trade extends Named {
  key: string
}
export interface Service extends Named {
  id: string
}

/** How far an owner has come with setting up their business. */
export interface Setup {
  lang: Language
  /** Where the business is, which was asked before. */
  country?: string | null
  answers: Answers
  trades: Trade[]
  /** The kinds of work of the trades that were chosen for homeowners' jobs. */
  services: Map<string, Service[]>
  step: number
  /** Why saving has failed, each time. */
  failures: string[]
  /** What is looked for among the trades. */
  search: string
  /** Whether a further trade is being chosen for homeowners' jobs. */
  addsTrade: boolean
}

export const wordsOf = ({ lang }: Setup): Words => (lang === 'fr' ? french : english)

export const labelOf = ({ lang }: Setup, { label_en, label_fr }: Named): string =>
  (lang === 'fr' && label_fr) || label_en

export function tradeLabel(setup: Setup, key: string): string {
  const trade = setup.trades.find((other) => other.key === key)
  return trade ? labelOf(setup, trade) : key
}

/** As somebody types it who is in a hurry: "elec" finds "Électricité". */
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** The trades among which one is looked for. */
export function foundTrades(setup: Setup, without: (key: string) => boolean, most: number): Trade[] {
  const wanted = plain(setup.search.trim())
  const fits = (trade: Trade) => !without(trade.key) && plain(labelOf(setup, trade)).includes(wanted)
  return setup.trades.filter(fits).slice(0, most)
}

/** What the controls of the steps do. */
export type Respond = Record<string, (id: string, setup: Setup, control: HTMLElement) => unknown>

export function toggle(chosen: Set<string>, box: HTMLElement): void {
  const { value, checked } = box as HTMLInputElement
  if (checked) chosen.add(value)
  else chosen.delete(value)
}
