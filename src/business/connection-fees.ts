import { supa } from '../core/client'

/** What a job costs by the amount that was paid on it: from `min` up to, but not including, `max`. */
export interface Tier {
  min: number
  max: number | null
  fee: number
  /** The homeowner's part of the fee. */
  reward: number
}

/** The published price of a job that a homeowner sent. */
export interface ConnectionFees {
  version: number
  enabled: boolean
  tiers: Tier[]
  fee_cap: number
  window_days: number
  cooling_days: number
  cashout_min: number
  terms_version: string
  note: string | null
}

export async function readConnectionFees(): Promise<ConnectionFees> {
  const { data, error } = await supa.rpc('connection_fee_schedule')
  if (error) throw new Error(error.message)
  return data as unknown as ConnectionFees
}

export const isFree = ({ tiers }: ConnectionFees) => tiers.every(({ fee, reward }) => !fee && !reward)
