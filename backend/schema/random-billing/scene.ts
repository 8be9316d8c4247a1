import type { optionOf } from '../../../src/sales/estimates/builder/row'
import type { Client, TestBackend } from '../../../tests/backend'
import type { Books, Estimate, Extra, Invoice, Job, Plan } from './judge'

/** A business, and the taxes of its province in percent. */
export interface Business {
  backend: TestBackend
  /** Its owner. */
  office: Client
  /** Somebody who works for it. */
  crew: Client
  /** Somebody with a link. */
  visitor: Client
  owner: string
  worker: string
  province: string
  rates: { gst: number; pst: number }
  /** Whether its lines start with both taxes. */
  isDoubled: boolean
}

export type Option = ReturnType<typeof optionOf>

export interface Offer extends Estimate {
  id: string
  token: string
  options: Option[]
  /** That its customer chose. */
  chosen?: number
  /** That the office went on with last. */
  working: number
  isSigned: boolean
  isDeleted: boolean
}

export interface Work extends Job {
  id: string
  name: string
  isProject: boolean
}

export interface Extension extends Extra {
  id: string
  job: Work
  isDeleted?: boolean
}

export interface Round extends Plan {
  id: string
  name: string
  customer: string
  days: number
}

export interface Order {
  id: string
  customer: string
  /** That it was made from, the place of its option, and what the lines of that were called. */
  offer?: Offer
  option?: number
  names?: string[]
}

export interface Paper extends Invoice {
  id: string
  received: number
}

/** All that happens to a business in a play, and its books as a careful person would keep them. */
export interface Scene {
  business: Business
  books: Books
  customers: { id: string; name: string }[]
  offers: Offer[]
  jobs: Work[]
  extras: Extension[]
  plans: Round[]
  orders: Order[]
  shifts: { id: string; job: Work; hours: number; isOrdered?: boolean }[]
  /** Material that was bought for customers, and callbacks that no warranty covers. */
  charges: { id: string; customer: string; price: number; kind: 'material' | 'callback'; isWaiting?: boolean }[]
  payments: { id: string; invoice: string; amount: number; returned: number; checkout?: string }[]
}

export const papers = ({ books }: Scene) => books.invoices as Paper[]
