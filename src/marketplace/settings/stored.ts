import type { Band, Prices } from '../words'

export interface Trade {
  key: string
  label_en: string
  label_fr: string | null
  pack: string | null
}

export interface Service {
  id: string
  trade_key: string
  label_en: string
  label_fr: string | null
}

export interface Readiness {
  terms_accepted: boolean
  trades: number
  services: number
  cities: number
  ready: boolean
  matching_jobs: number
  open_jobs_total: number
}

/** What a business told about the jobs that it wants, and what it can choose from. */
export interface Stored {
  trades: Trade[]
  services: Service[]
  prices: Prices | null
  /** Nothing while the business never saved its trades. */
  wanted: string[] | null
  pack: string
  does: string[]
  area: { country: string; region: string; city: string; cities: string[] }
  mails: boolean
  readiness: Readiness
  accepted: Accepted | null
}

export interface Accepted {
  id: string
  accepted_at: string
  terms_version: string
  fee_schedule_version: number
  /** What it pays by while another list is published. */
  holds: Band[] | null
}
