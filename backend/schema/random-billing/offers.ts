/*
 * Compares what the database tells the office with what the books work out for the same estimates,
 * jobs and extra work. It answers the first difference as a sentence, or nothing where both agree.
 * Estimates come first, and jobs are looked at only if those are in order.
 */
import { agreedPrice } from '../../../src/business/estimate-options'
import { money2 } from '../../../src/core/money'
import { type Row, totalOf } from './judge'
import type { Scene } from './scene'
import { dollars } from './step'

/**
 * Without taxes, and before deposits come off, since those are in an invoice's total and not in
 * its rows.
 */
const netOf = (rows: Row[]) => rows.reduce((net, { sum }) => net + sum.net, 0)
/**
 * Lets two cents of rounding pass and reports three.
 */
const isOff = (one: number, other: number) => Math.abs(one - other) > 0.025

/** Whether some page says that more or less is due than its button asks for. */
export async function faultInOffers(scene: Scene): Promise<string | undefined> {
  return (await faultInEstimates(scene)) ?? (await faultInJobs(scene))
}

async function faultInEstimates({ business, books, offers }: Scene): Promise<string | undefined> {
  const open = offers.filter(({ isDeleted }) => !isDeleted)
  if (!open.length) return
  const ids = open.map(({ id }) => id)
  const { data } = await business.office.from('estimates').select('*').in('id', ids).throwOnError()
  for (const offer of open) {
    // Counts in the full list, so deleted estimates don't shift the numbers.
    const name = `estimate ${offers.indexOf(offer) + 1}`
    const row = data.find(({ id }) => id === offer.id)!
    const left = Math.max(0, money2(totalOf(books.leftOf(offer)) - books.ahead(offer)))
    // Goes by what is on no invoice and not by `left`, which deposits can bring to 0 while the
    // estimate is still to be invoiced.
    if (books.leftOf(offer).net ? row.status === 'invoiced' : row.status !== 'invoiced')
      return `${name} is ${row.status}, and ${dollars(left)} is left of it`
    const told = money2(agreedPrice(row as any) - Number(row.deposit_billed))
    if (row.status !== 'invoiced' && isOff(told, left))
      return `of ${name} ${dollars(told)} are said to be left, and ${dollars(left)} are`
  }
}

async function faultInJobs({ business, books, jobs, extras }: Scene): Promise<string | undefined> {
  const { office, backend } = business
  const [shown, contracts, orders] = await Promise.all([
    office.rpc('job_invoices', { p_jobs: jobs.map(({ id }) => id) }).throwOnError(),
    // Pages read it with all projects of the business.
    backend.sql('select job, to_draw::float from wf.contracts($1)', [jobs.map(({ id }) => id)]),
    office
      .from('change_orders')
      .select('id, status')
      .in(
        'id',
        extras.map(({ id }) => id),
      )
      .throwOnError(),
  ])
  for (const job of jobs) {
    const hasInvoice = shown.data.some(({ job_id }) => job_id === job.id)
    // Equal means wrong here: an invoice is shown though there is something to ask for, or none is
    // shown and there is nothing.
    if (!job.isProject && hasInvoice === !!books.forVisit(job))
      return `${job.name} ${hasInvoice ? 'shows an invoice, and has something' : 'offers to be billed, and has nothing'} to ask for`
    const { to_draw } = contracts.find((one) => one.job === job.id)!
    // No draw counts as 0, so an amount that the database still offers is noticed.
    const due = netOf(books.forDraw(job)?.rows ?? [])
    if (isOff(to_draw, due))
      return `of ${job.name} ${dollars(to_draw)} are said to be drawn next, and ${dollars(due)} are`
  }
  for (const extra of extras.filter((one) => one.isAgreed && !one.isDeleted)) {
    const isOpen = orders.data.find(({ id }) => id === extra.id)!.status !== 'invoiced'
    if (isOpen !== !!books.forExtra(extra.job, extra))
      return `extra work ${isOpen ? 'offers to be billed, and has nothing' : 'is called billed, and has something'} to ask for`
  }
}
