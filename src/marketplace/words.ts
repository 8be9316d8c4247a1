import { shortMoney } from '../core/format'
import { getLang } from '../core/language'

/** What the marketplace charges is in dollars wherever a business is. */
export const dollars = (amount: unknown) => shortMoney(Number(amount) || 0, '$')

export interface Band {
  key: string
  label: string
  fee?: number | null
}

/** The published price list. */
export interface Prices {
  version: number
  enabled: boolean
  currency: string
  terms_version: string
  note: string | null
  bands: Band[]
}

export const isFree = (bands: Band[] | null | undefined) => !bands?.some(({ fee }) => Number(fee))

/** "1 job", "3 jobs". */
export const counted = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`

interface Named {
  label_en: string | null
  label_fr: string | null
}

/** What a trade or a kind of work is called: beside English they have names in French. */
export const nameOf = ({ label_en, label_fr }: Named) => (getLang() === 'fr' && label_fr) || label_en
