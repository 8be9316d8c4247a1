/** What the marketplace charges is in dollars wherever a business is: $25, $12.50, $1500. */
export function dollars(amount: unknown): string {
  return `$${(Number(amount) || 0).toFixed(2).replace(/\.00$/, '')}`
}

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
