/*
 * Reads everything the profile shows and hands it over as one account. Records linked to the
 * customer by id are joined by those with no customer on file whose typed name matches. A first
 * round of queries runs side by side, and a second one uses the ids it brought. Any failure
 * rejects the whole reading. The lists leave here sorted newest first, except schedules, and other
 * code relies on that.
 */
import { jobNamesOf } from '../../business/jobs/names'
import { likeLiterally } from '../../business/name-match'
import { supa } from '../../core/client'
import { pageAll, portions } from '../../core/reading'
import { type Account, type Customer, type Invoice, isVisit, type ServiceVisit } from './account'

/**
 * Limits each batch and the final list alike, so the profile never counts more than 60 service
 * visits.
 */
const MOST_VISITS = 60

/** The customer as they are on file now: somebody may have corrected how to reach them. */
export async function renewed(customer: Customer): Promise<Customer> {
  const { data, error } = await supa.from('customers').select('*').eq('id', customer.id).maybeSingle()
  if (error) throw new Error(error.message)
  // No row found is not an error with maybeSingle; the customer already at hand is kept then.
  return data ?? customer
}

/** Reads all of it, or fails: half a story would show a customer as having paid. */
export async function readAccount(customer: Customer): Promise<Account> {
  const [linked, named, unlinked, estimates, jobs, schedules, receipts] = await Promise.all([
    linkedInvoices(customer),
    namedInvoices(customer),
    countUnlinked(customer),
    recordsOf('estimates', 'owner', customer),
    recordsOf('jobs', 'employer', customer),
    recordsOf('service_schedules', 'employer', customer),
    readReceipts(customer),
  ])
  const invoices = [...linked, ...named]
  // These wait for the first round: names need the invoices' job ids, billing needs the jobs that
  // are visits, and visits need the schedules.
  const [jobNames, billedJobs, visits] = await Promise.all([
    jobNamesOf(invoices.map(({ job_id }) => job_id)),
    readBilled(jobs.filter(isVisit).map(({ id }) => id)),
    readVisits(schedules.map(({ id }) => id)),
  ])
  // The figure for strays is what remains of the unlinked invoices after the namesakes: 12
  // unlinked and 3 with this name leave 9, the kind that readStrays lists.
  return {
    customer,
    invoices: invoices.sort(latestFirst('issued_on')),
    strays: unlinked - named.length,
    estimates: estimates.sort(latestFirst('issued_on')),
    jobs: jobs.sort(latestFirst('created_at')),
    jobNames,
    billedJobs,
    schedules,
    visits,
    receipts,
  }
}

/**
 * The columns are compared as text, which gives the order in time as long as the values share one
 * ISO form.
 */
type Dated<Column extends string> = Record<Column, string | null> & { created_at?: string | null }

/** Those without a date come last, and of one day the one that was made last comes first. */
const latestFirst =
  <Column extends string>(column: Column) =>
  (one: Dated<Column>, other: Dated<Column>) =>
    (other[column] ?? '').localeCompare(one[column] ?? '') ||
    (other.created_at ?? '').localeCompare(one.created_at ?? '')

const INVOICE =
  'id, number, customer_id, customer_name, job_id, issued_on, due_on, amount, amount_paid, not_owed, status, created_at'

function linkedInvoices({ id, owner }: Customer): Promise<Invoice[]> {
  // Paging by range needs a fixed order. Without the sort by id, a row could turn up on two pages
  // or on none.
  return pageAll((from, to) =>
    supa.from('invoices').select(INVOICE).eq('owner', owner).eq('customer_id', id).order('id').range(from, to),
  )
}

/** Invoices of nobody on file that carry the customer's name. */
async function namedInvoices(customer: Customer): Promise<Invoice[]> {
  const { name, owner } = customer
  // The query is wider than the rule: for Oak Cafe it also brings ' oak cafe ' and Oak Cafe North.
  // The filter below then keeps only the first.
  const alike = await pageAll((from, to) =>
    supa
      .from('invoices')
      .select(INVOICE)
      .eq('owner', owner)
      .is('customer_id', null)
      .ilike('customer_name', `%${likeLiterally(name.trim())}%`)
      .order('id')
      .range(from, to),
  )
  return alike.filter((invoice) => isNamed(invoice, customer))
}

/**
 * Spaces at the ends and capitals do not count, and a missing name is treated as empty. Namesakes
 * and strays are told apart by this one test, so an invoice is never in both.
 */
const isNamed = ({ customer_name }: Pick<Invoice, 'customer_name'>, customer: Customer) =>
  (customer_name ?? '').trim().toLowerCase() === customer.name.trim().toLowerCase()

async function countUnlinked({ owner }: Customer): Promise<number> {
  // With head set, only the count comes back and no rows are sent.
  const all = supa.from('invoices').select('id', { count: 'exact', head: true })
  const { count, error } = await all.eq('owner', owner).is('customer_id', null)
  if (error) throw new Error(error.message || 'could not load')
  return count ?? 0
}

/** Other invoices of nobody on file: some may be the customer's. */
export async function readStrays(customer: Customer): Promise<Invoice[]> {
  const { owner } = customer
  const unlinked = await pageAll((from, to) =>
    supa.from('invoices').select(INVOICE).eq('owner', owner).is('customer_id', null).order('id').range(from, to),
  )
  // The opposite of the filter in namedInvoices, so invoices already on the profile are not
  // offered again.
  return unlinked.filter((invoice) => !isNamed(invoice, customer)).sort(latestFirst('issued_on'))
}

/**
 * Ties each table's name to the type of its rows, so that recordsOf answers the right type for the
 * table asked for.
 */
interface Rows {
  estimates: Account['estimates'][number]
  jobs: Account['jobs'][number]
  service_schedules: Account['schedules'][number]
}

/** Records of the customer on file, and those that only carry the name. */
async function recordsOf<Table extends keyof Rows>(
  table: Table,
  business: 'owner' | 'employer',
  customer: Customer,
): Promise<Rows[Table][]> {
  const { id, name, owner } = customer
  // A function, so that each page starts a query of its own. The casts only settle the types for
  // one of the tables; the real table and column come from the arguments.
  const records = () =>
    supa
      .from(table as 'jobs')
      .select('*')
      .eq(business as 'employer', owner)
      .order('id')
  const alike = () =>
    records()
      .is('customer_id', null)
      .ilike('customer_name', `%${likeLiterally(name.trim())}%`)
  // One query asks for this customer's id and the other for none at all, so joining them cannot
  // give a record twice.
  const [linked, named] = await Promise.all([
    pageAll((from, to) => records().eq('customer_id', id).range(from, to)),
    pageAll((from, to) => alike().range(from, to)),
  ])
  return [...linked, ...named.filter((record) => isNamed(record, customer))] as Rows[Table][]
}

async function readReceipts({ id }: Customer): Promise<Account['receipts']> {
  const { data, error } = await supa.rpc('customer_receipts', { p_customer: id })
  if (error) throw new Error(error.message)
  return data
}

async function readBilled(jobs: string[]): Promise<Set<string>> {
  const answers = await Promise.all(portions(jobs).map((some) => supa.rpc('job_invoices', { p_jobs: some })))
  // The client returns errors in the answer instead of throwing, so Promise.all alone would let a
  // failed batch pass as an empty one.
  for (const { error } of answers) if (error) throw new Error(error.message)
  return new Set(answers.flatMap(({ data }) => data!.map(({ job_id }) => job_id!)))
}

async function readVisits(schedules: string[]): Promise<ServiceVisit[]> {
  // Each batch brings its own newest 60. Any visit among the newest 60 overall is therefore sure
  // to be in one of them.
  const latest = (some: string[]) =>
    supa
      .from('service_visits')
      .select('*')
      .in('schedule_id', some)
      .order('visit_date', { ascending: false })
      .limit(MOST_VISITS)
  const answers = await Promise.all(portions(schedules).map(latest))
  for (const { error } of answers) if (error) throw new Error(error.message)
  // The batches are sorted only within themselves, so they are merged, sorted again and cut: two
  // full ones bring 120 visits, of which 60 stay.
  return answers
    .flatMap(({ data }) => data ?? [])
    .sort(latestFirst('visit_date'))
    .slice(0, MOST_VISITS)
}
