import { fmtHrs } from '../../business/hours'
import type { StoredLine } from '../../business/lines'
import { money, writeFor } from '../../core/format'
import { grouped } from '../../core/lists/grouped'
import { cents, money2 } from '../../core/money'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Worker = Pick<Tables['profiles']['Row'], 'id' | 'full_name' | 'business' | 'pay_rate' | 'bill_rate'>
export type Bought = Pick<
  Tables['expenses']['Row'],
  'id' | 'amount' | 'tax_amount' | 'vendor' | 'category' | 'customer_id' | 'customer_name'
>
export type Material = Bought & {
  /** What a customer is asked for. */
  price: number
}
type Served = Partial<Pick<Tables['jobs']['Row'], 'customer_id' | 'customer_name'>>
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name'> & Served

/** The shifts of one person for one project, as the database adds them up. */
export interface Time {
  worker: string
  job_id: string | null
  /** Why they may belong on no invoice: they are ticked only on purpose. */
  held?: keyof typeof HELD | null
  /** When the last of them began. */
  newest: string
  shifts: number
  /** The whole span from clocking in to clocking out. */
  hours: number
}

export const HELD = {
  price: 'this job has a price',
  order: 'in a work order',
}

/** What the crew has done and the business has bought for customers, and nobody has billed yet. */
export interface Unbilled {
  crew: Worker[]
  /** What an hour is charged at, by what it costs. */
  markup: number
  time: Time[]
  materials: Material[]
  jobs: Job[]
}

/** What one person did for one project: a row to tick. */
export interface Labour extends Served {
  key: string
  worker?: Worker
  name: string
  jobName?: string
  time: Time
}

/** Projects by name, time without one last; within each its people by name. */
export function labourIn({ crew, time, jobs }: Unbilled): Labour[] {
  const people = new Map(crew.map((worker) => [worker.id, worker]))
  const projects = new Map(jobs.map((job) => [job.id, job]))
  const rows = time.map((own) => {
    const worker = people.get(own.worker)
    const { name: jobName, customer_id, customer_name } = projects.get(own.job_id ?? '') ?? {}
    return {
      key: `${own.job_id ?? ''} ${own.worker} ${own.held ?? ''}`,
      worker,
      name: worker?.full_name || worker?.business || 'Worker',
      jobName,
      customer_id,
      customer_name,
      time: own,
    }
  })
  return rows.sort(
    ({ time: { job_id: job }, ...one }, { time: { job_id: otherJob }, ...other }) =>
      Number(!job) - Number(!otherJob) ||
      (one.jobName ?? '').localeCompare(other.jobName ?? '') ||
      (job ?? '').localeCompare(otherJob ?? '') ||
      one.name.localeCompare(other.name),
  )
}

/** What is billed by customer, that for nobody in particular last. Two customers may have one name. */
export function byCustomer<One extends Served>(all: One[]): [customer: string, own: One[]][] {
  const nameOf = ({ customer_name }: One) => customer_name?.trim() ?? ''
  const groups = grouped(all, (one) => one.customer_id ?? nameOf(one).toLowerCase())
  return [...groups.values()]
    .map((own): [string, One[]] => [nameOf(own[0]!), own])
    .sort(([one], [other]) => Number(!one) - Number(!other) || one.localeCompare(other))
}

/** What a purchase is billed at. Where a business gets back what it paid of the tax, its customer pays that once. */
export function priceOf({ amount, tax_amount }: Pick<Bought, 'amount' | 'tax_amount'>, isTaxBack: boolean): number {
  return cents(amount - (isTaxBack ? Number(tax_amount) : 0))
}

/** What an hour of somebody is charged at: 0 where nobody has said. */
export function billRate(worker: Worker | undefined, override: number, markup: number): number {
  if (override > 0) return override
  if (Number(worker?.bill_rate) > 0) return Number(worker!.bill_rate)
  return money2((Number(worker?.pay_rate) || 0) * markup)
}

/** What somebody's hours come to on an invoice: they stand there with two decimals. */
export function worthOf({ hours }: Pick<Time, 'hours'>, rate: number): number {
  return money2(cents(hours) * rate)
}

export interface Tax {
  pct: number
  name: string
}

/** The lines of an invoice for hours and materials, each with both taxes. The database adds up what it comes to. */
export function invoiceOf(labour: (Labour & { rate: number })[], materials: Material[], tax: Tax, second: Tax) {
  const taxes = { gst: tax.pct > 0, pst: second.pct > 0 }
  const lines: StoredLine[] = [
    ...labour.map(({ name, jobName, rate, time }) => {
      const hours = cents(time.hours)
      const whose = ['Labor — ', name, jobName && ` · ${jobName}`].filter(Boolean).join('')
      const desc = writeFor('en', () => `${whose} (${fmtHrs(hours)} h @ ${money(rate)}/hr)`)
      return { desc, qty: hours, rate, ...taxes, amount: worthOf(time, rate) }
    }),
    ...materials.map(({ vendor, category, price }) => {
      const desc = `Materials — ${vendor || 'supply'}${category ? ` (${category})` : ''}`
      return { desc, qty: 1, rate: price, ...taxes, amount: price }
    }),
  ]
  return {
    line_items: lines,
    gst_pct: tax.pct,
    tax_name: tax.name,
    tax_2_pct: second.pct,
    tax_2_name: second.pct ? second.name : null,
  }
}
