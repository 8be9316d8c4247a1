/*
 * Turns a drop on the board into a change of day, of person or of both. The drop target is read
 * into a day and a worker, and the kind of the dragged element decides whether a job, a planned
 * visit or a booking is moved. Jobs are read afresh from the database first, while visits and
 * bookings are looked up in the schedule that the board holds.
 */
import { toast } from '../../core/toast'
import { placeVisit } from '../recurring/visit'
import { dayLabel } from './bookings'
import { crewName } from './cards'
import { assignBooking } from './dispatch'
import { placeJob, warnOfOthers } from './moving'
import { readJob, type Schedule } from './reading'

/**
 * Puts what was dragged on another day, or on the line of another person, whose ids begin with an "@". Answers whether there is
 * something new to see.
 */
export async function dropped(thing: HTMLElement, onto: HTMLElement, schedule: Schedule): Promise<boolean> {
  const { id = '', kind } = thing.dataset
  const target = onto.dataset.drop!
  const worker = target.startsWith('@') ? target.slice(1) || null : undefined
  // A person's line lies in the panel of its day.
  const day = worker === undefined ? target : onto.parentElement!.closest<HTMLElement>('[data-drop]')!.dataset.drop!
  if (kind === 'job') return dropJob(id, day, worker, schedule)
  if (kind === 'visit') return dropVisit(id, day, worker, schedule)
  const booking = schedule.bookings.find((one) => one.id === id)
  return Boolean(booking) && assignBooking({ ...booking!, date: day }, schedule, worker)
}

async function dropJob(
  id: string,
  day: string,
  worker: string | null | undefined,
  schedule: Schedule,
): Promise<boolean> {
  const job = await readJob(id)
  const place = { scheduled_date: day, lead_worker: worker === undefined ? job.lead_worker : worker }
  // Dropped where it already was, the job is neither written nor announced, and the board needs no
  // new reading.
  if (place.scheduled_date === job.scheduled_date && place.lead_worker === job.lead_worker) return false
  const fault = await placeJob(id, place)
  toast(fault || said(job.customer_name || job.name, place.scheduled_date, place.lead_worker, schedule))
  if (!fault) warnOfOthers({ ...job, ...place }, schedule)
  // Also true after a fault, which was told in the toast.
  return true
}

async function dropVisit(
  key: string,
  day: string,
  worker: string | null | undefined,
  schedule: Schedule,
): Promise<boolean> {
  const visit = schedule.visits.find((one) => one.key === key)
  if (!visit) return false
  // `??` would be wrong here, as `null` means nobody and must not fall back to the present worker.
  const goes = worker === undefined ? visit.worker : worker
  if (day === visit.day && goes === visit.worker) return false
  toast((await placeVisit(visit, day, goes)) || said(visit.plan.customer_name, day, goes, schedule))
  return true
}

function said(name: string, day: string, worker: string | null, schedule: Schedule): string {
  return `${name}: ${dayLabel(day, schedule.today)}, ${worker ? crewName(schedule, worker) : 'nobody assigned yet'}`
}
