import { shortMoney } from '../core/format'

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
