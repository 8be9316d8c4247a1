import { fmtHrs } from '../../business/hours'
import type { StoredLine } from '../../business/lines'
import { money } from '../../core/format'
import { grouped } from '../../core/lists/grouped'
import { cents, money2 } from '../../core/money'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Worker = Pick<Tables['profiles']['Row'], 'id' | 'full_name' | 'business' | 'pay_rate' | 'bill_rate'>
export type Material = Pick<Tables['expenses']['Row'], 'id' | 'amount' | 'vendor' | 'customer_name' | 'category'>
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name'>

/** The shifts of one person for one project, as the database adds them up. */
export interface Time {
  worker: string
  job_id: string | null
  /** When the last of them began. */
  newest: string
  shifts: number
  /** The whole span from clocking in to clocking out. */
  hours: number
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
export interface Labour {
  key: string
  worker?: Worker
  name: string
  jobName?: string
  time: Time
}

/** Projects by name, time without one last; within each its people by name. */
export function labourIn({ crew, time, jobs }: Unbilled): Labour[] {
  const people = new Map(crew.map((worker) => [worker.id, worker]))
  const names = new Map(jobs.map(({ id, name }) => [id, name]))
  const rows = time.map((own) => {
    const worker = people.get(own.worker)
    return {
      key: `${own.job_id ?? ''} ${own.worker}`,
      worker,
      name: worker?.full_name || worker?.business || 'Worker',
      jobName: names.get(own.job_id ?? ''),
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

/** Materials by customer, those for nobody in particular last. */
export function byCustomer(materials: Material[]): [customer: string, materials: Material[]][] {
  const groups = grouped(materials, ({ customer_name }) => customer_name?.trim() ?? '')
  return [...groups].sort(([one], [other]) => Number(!one) - Number(!other) || one.localeCompare(other))
}

/** What an hour of somebody is charged at: 0 where nobody has said. */
export function billRate(worker: Worker | undefined, override: number, markup: number): number {
  if (override > 0) return override
  if (Number(worker?.bill_rate) > 0) return Number(worker!.bill_rate)
  return money2((Number(worker?.pay_rate) || 0) * markup)
}

export interface Tax {
  pct: number
  name: string
}

/** The lines and sums of an invoice for hours and materials. Both taxes are charged on all of it. */
export function invoiceOf(labour: (Labour & { rate: number })[], materials: Material[], tax: Tax, second: Tax) {
  const lines: StoredLine[] = [
    ...labour.map(({ name, jobName, rate, time }) => {
      const hours = cents(time.hours)
      const whose = ['Labor — ', name, jobName && ` · ${jobName}`].filter(Boolean).join('')
      const desc = `${whose} (${fmtHrs(hours)} h @ ${money(rate)}/hr)`
      return { desc, qty: hours, rate, tax: 0, amount: money2(hours * rate) }
    }),
    ...materials.map(({ vendor, category, ...material }) => {
      const amount = cents(material.amount)
      const desc = `Materials — ${vendor || 'supply'}${category ? ` (${category})` : ''}`
      return { desc, qty: 1, rate: amount, tax: 0, amount }
    }),
  ]
  const sub_total = cents(lines.reduce((sum, { amount }) => sum + amount!, 0))
  const gst_amount = cents((sub_total * tax.pct) / 100)
  const tax_2_amount = cents((sub_total * second.pct) / 100)
  return {
    line_items: lines,
    sub_total,
    gst_pct: tax.pct,
    gst_amount,
    tax_name: tax.name,
    tax_2_pct: second.pct,
    tax_2_amount,
    tax_2_name: second.pct ? second.name : null,
    tax_total: cents(gst_amount + tax_2_amount),
    amount: cents(sub_total + gst_amount + tax_2_amount),
  }
}
