/*
 * Runs the inbox of quote requests. A view reads all requests of a business, newest first, draws
 * them as a table and answers what is done in a row: a new status, opening a job, adding a
 * customer or deleting. Direct writes to a request end in `reached`, whatever their outcome, and
 * `renew` fetches that one record again so the row shows what is stored. The request links are
 * loaded beside the list, neither waiting for the other.
 */
import { addAsCustomer } from '../../business/customers/askers'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { hasChanged } from '../../core/has-changed'
import { replaceRecord } from '../../core/lists/rows'
import { publish } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { pageAll } from '../../core/reading'
import { chooseAction } from '../../core/sheet'
import { view, whenShown } from '../../core/view'
import { openLeadAsJob } from '../leads/open-as-job'
import { showLinks } from './links'
import { type QuoteRequest, showRequests } from './rows'

declare module '../../core/namespace' {
  interface Namespace {
    initQuoteRequests?: typeof initQuoteRequests
  }
}

declare global {
  interface Window {
    __reloadQuotes?: () => Promise<void>
  }
}

/** What people asked a business for. */
const requests = view<QuoteRequest[]>({
  id: 'qr-requests',
  unread: 'Your quote requests could not be loaded.',
  read: readRequests,
  draw: drawRequests,
  blank: () => $('qr-list')!.replaceChildren(),
  respond: {
    // `status`, `job` and `change` are the `data-do` names that the table's cells carry, so a
    // rename has to happen in both places. Here the third argument is the select that was changed.
    status: (id, _all, choice) => changeStatus(id, (choice as HTMLSelectElement).value),
    job: (id, all) => openAsJob(all.find((request) => request.id === id)!),
    change(id, all) {
      const request = all.find((one) => one.id === id)!
      const { owner: business, customer_name: name } = request
      return chooseAction(name || 'Quote request', [
        { label: '👥 Add as customer', run: () => addAsCustomer(id, { business, name }) },
        { label: '🗑️ Delete', run: () => remove(request), danger: true, apart: true },
      ])
    },
  },
  async renew(id, all) {
    // A deleted request comes back as null and not as an error, and that null is passed on as the
    // record's new state. A real error is thrown before the list is touched, so the old row stays.
    const { data, error } = await supa.from('quote_requests').select('*').eq('id', id).maybeSingle()
    if (error) throw new Error(error.message)
    replaceRecord(all, id, data)
    requests.redraw()
  },
})

/** Shows the requests, and the links through which they come. */
async function initQuoteRequests({ id }: { id: string }): Promise<void> {
  await Promise.all([showLinks(id), requests.open(id)])
}

/**
 * Pages are cut by position, so the order has to be the same for each of them. Requests with the
 * same time are therefore ordered by id; otherwise one could appear on two pages and another on
 * none.
 */
function readRequests(business: string): Promise<QuoteRequest[]> {
  return pageAll((from, to) =>
    supa
      .from('quote_requests')
      .select('*')
      .eq('owner', business)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

/**
 * Counts over all requests that were read: with two new and three closed ones the badge says 2.
 */
function drawRequests(all: QuoteRequest[]): void {
  showRequests(all)
  setBadge('badge-quotes', all.filter(({ status }) => status === 'new').length)
}

function changeStatus(id: string, status: string): Promise<boolean> {
  // Without the `select`, Supabase returns no rows for a write, and one that matched nothing would
  // look like one that worked.
  return reached(supa.from('quote_requests').update({ status }).eq('id', id).select('id'))
}

/** The job reloads the list by itself. */
function openAsJob(request: QuoteRequest): Promise<unknown> {
  // Maps the request's columns to a lead. The e-mail stands in when the name is null or empty, so
  // the job still has somebody to ask about.
  const { id, owner, service, address, message, trade_key, trade_service_id, customer_name, email } = request
  const lead = { source: 'quote', id, name: service, address, text: message, trade_key } as const
  return openLeadAsJob({ ...lead, service_id: trade_service_id, customer: customer_name || email }, { me: owner })
}

async function remove({ id, service, customer_name }: QuoteRequest): Promise<boolean> {
  const note = [service, customer_name].filter(Boolean).join(' · ')
  // False tells that nothing was written, as the question was declined.
  if (!(await openDialog({ title: 'Delete this quote request?', note, okText: 'Delete', danger: true }))) return false
  return reached(supa.from('quote_requests').delete().eq('id', id).select('id'))
}

/** Whether a write reached the request or not, it is then shown as it is stored. */
async function reached(write: Parameters<typeof hasChanged>[0]): Promise<boolean> {
  await hasChanged(write)
  return true
}

// Opening a lead as a job calls this by its global name, after success and after a refusal by the
// server.
window.__reloadQuotes = requests.load
whenShown('qr-links', showLinks)
publish({ initQuoteRequests })
