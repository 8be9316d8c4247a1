import { addAsCustomer, knowing, NOBODY_ASKED } from '../../business/customers/askers'
import { deleteJob, setActive } from '../../business/jobs/removal'
import { changeStatus } from '../../business/jobs/requests'
import { offerCrew } from '../../business/people/choices'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import type { Booking } from './bookings'
import { placeJob } from './moving'
import { readJob, type Schedule, type StoredJob } from './reading'
import { timeField } from './times'

/** Makes a dated job of what a customer asked for and sends somebody. Answers whether there is something new to see. */
export async function assignBooking(booking: Booking, schedule: Schedule, worker?: string | null): Promise<boolean> {
  const { name, service } = booking
  // Taken off the schedule, it comes back with its person and times.
  const { data: known } = await jobsOf(booking.id).limit(1)
  const before = known?.[0]
  const address = before?.address || booking.address
  // On a day that is over nobody would see the job.
  const date = [booking.date ?? '', schedule.today].sort()[1]
  const sent = await hasSent({
    title: '⚡ Assign & schedule',
    note: `${name} · ${service}`,
    okText: 'Schedule job',
    fields: [
      { name: 'date', label: 'Date', type: 'date', value: date, required: true },
      { name: 'start', label: 'Start time (optional)', type: 'time', value: timeField(before?.scheduled_start_time) },
      { name: 'end', label: 'End time (optional)', type: 'time', value: timeField(before?.scheduled_end_time) },
      {
        name: 'worker',
        label: 'Assign to crew',
        type: 'select',
        value: worker === undefined ? before?.lead_worker : worker,
        offer: (select) => offerCrew(select, schedule.business),
      },
      { name: 'address', label: 'Job address', value: address, placeholder: 'Where the work is' },
    ],
    save: (entered) => dispatch({ ...booking, address }, entered, schedule.business),
  })
  if (sent) window.__reloadQuotes?.()
  return sent
}

const jobsOf = (request: string) =>
  supa
    .from('jobs')
    .select('id, active, scheduled_date, scheduled_start_time, scheduled_end_time, lead_worker, address')
    .eq('source_quote_id', request)
    .order('active', { ascending: false })

/** A request has one job, however many people send somebody: one that was taken off the schedule, or archived, gets its new date. */
async function dispatch(
  { id, name, service, address }: Booking,
  entered: Record<string, string>,
  business: string,
): Promise<string | undefined> {
  const { date, start, end, worker } = entered
  const place = entered.address?.trim() || address || null
  const { data: known, error: unread } = await jobsOf(id)
  if (unread) return `Couldn't schedule: ${explain(unread.message)}`
  if (known.some(({ active, scheduled_date }) => active && scheduled_date)) {
    return "Couldn't schedule: somebody has done so meanwhile. Cancel to see it on the schedule."
  }
  if (known[0]) {
    const { id: job, active } = known[0]
    const planned = {
      scheduled_date: date,
      scheduled_start_time: start || null,
      scheduled_end_time: end || null,
      lead_worker: worker || null,
      // Elsewhere than the customer wrote: the job's old place on the map is another one.
      ...(place !== (address || null) && { address: place, lat: null, lng: null }),
    }
    const fault = await placeJob(job, planned, active)
    if (!fault) await supa.from('quote_requests').update({ status: 'quoted' }).eq('id', id)
    return fault
  }
  const p = { name: service, address: place, date, start: start || null, end: end || null, worker: worker || null }
  const opened = await knowing({ business, name }, (customer) =>
    supa.rpc('open_lead_as_job', { p_source: 'quote', p_id: id, p: { ...p, customer } }),
  )
  if (!opened) return NOBODY_ASKED
  if (opened.error) return `Couldn't schedule: ${explain(opened.error.message)}`
}

/** Takes a job off the calendar; what it was asked for by is open again. */
export async function unschedule(id: string): Promise<boolean> {
  const { source_quote_id, customer_name, name } = await readJob(id)
  const note = `${[customer_name, name].filter(Boolean).join(' · ')}\nThe job record stays; it just leaves the calendar.`
  const title = 'Take this job off the schedule?'
  if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  if (!(await hasChanged(supa.from('jobs').update({ scheduled_date: null }).eq('id', id).select('id')))) return true
  const { scheduled_date: day } = await readJob(id)
  if (day) toast(`Somebody was there on ${fmtDate(day)}: that day stays on the schedule.`)
  else if (source_quote_id) await changeStatus(source_quote_id, 'contacted')
  return true
}

/**
 * A visit that won't take place leaves the schedule and the crew's phones; what it was asked for by is settled. Answers true when there
 * may be something new to see.
 */
export async function cancelJob(id: string, reload: () => unknown): Promise<unknown> {
  const job = await readAhead(id)
  if (!job) return true
  const { customer_name, name } = job
  const undo = async () => (await keepJob(id, true)) && reload()
  const archive = async () => {
    if ((await readAhead(id)) && (await keepJob(id, false))) {
      toast(`${customer_name || name} is off the schedule.`, { label: 'Undo', go: undo })
    }
    return true
  }
  const remove = async () => {
    if (await readAhead(id)) await removeJob(id)
    return true
  }
  return chooseAction([customer_name, name].filter(Boolean).join(' · '), [
    { label: '📦 Archive', run: archive },
    { label: '🗑️ Delete', run: remove, danger: true, apart: true },
  ])
}

/** The job, if it is still one visit that lies ahead; else the page says why not. The crew may go on with it while the page is open. */
async function readAhead(id: string): Promise<StoredJob | undefined> {
  const job = await readJob(id)
  const { data: days } = await supa.from('job_days').select('id').eq('job_id', id).limit(1).throwOnError()
  if (job.status || days.length) {
    toast('By now there is more to this job than one visit. “Unschedule” takes off the day that is planned.')
  } else if (job.work_done_at) {
    toast('This visit is finished by now, so it stays on the schedule to be billed.')
  } else return job
}

/** Archives a visit, or puts it back on the schedule. */
export async function keepJob(id: string, active: boolean): Promise<boolean> {
  const job = await readJob(id)
  return setActive(job, active, calledOf(job))
}

export async function removeJob(id: string): Promise<boolean> {
  const job = await readJob(id)
  const isGone = await deleteJob(job, calledOf(job))
  if (isGone && job.source_quote_id) await changeStatus(job.source_quote_id, 'closed')
  return isGone
}

const calledOf = ({ status }: StoredJob) => (status ? 'project' : 'visit')

export async function addCustomer({ id, name }: Booking, business: string): Promise<boolean> {
  const isOnFile = await addAsCustomer(id, { business, name })
  if (isOnFile) window.__reloadQuotes?.()
  return isOnFile
}
