/*
 * Fills a select with the jobs of one business, searched as somebody types. Each search can ask
 * twice, for the jobs of a given customer and for those of the whole business, and joins both into
 * one list under headings.
 */
import { offerChoices } from '../../core/choices'
import { fmtDate } from '../../core/format'
import { jobLabel, jobs } from './jobs'

interface Offer {
  none?: string
  /** The customer whose jobs come first. */
  customer?: string | null
  /** The heading of those that have ended. Without it they aren't offered. */
  ended?: string
}

/** Lets a select choose one of a business's jobs, however many there are. */
export function offerJobs(
  select: HTMLSelectElement | null | undefined,
  business: string,
  { none, customer, ended }: Offer = {},
): Promise<void> {
  // Ended jobs are let in only when there is a heading to put them under.
  const where = ended ? {} : { active: true }
  const find = async (text: string, most: number, of: object = {}) =>
    business
      ? jobs.find(business, ['id', 'name', 'customer_id', 'customer_name', 'visit_no', 'scheduled_date', 'active'], {
          text,
          most,
          where: { ...where, ...of },
        })
      : []
  return offerChoices(select, {
    label: jobs.label,
    none,
    empty: 'No jobs yet',
    async find(text, most) {
      const [theirs, all] = await Promise.all([
        customer ? find(text, most, { customer_id: customer }) : [],
        find(text, most),
      ])
      // The second search finds the customer's jobs as well, so they are dropped here by id.
      const others = all.filter(({ id }) => !theirs.some((job) => job.id === id))
      // Without jobs of the customer above them, active ones need no heading.
      const headed = theirs.length ? 'Other active projects' : undefined
      // Each search may bring `most` jobs: 5 of the customer and 20 others are cut to 20, the
      // customer's first.
      return [
        ...theirs.map((job) => ({ ...choiceOf(job), group: 'This client’s projects' })),
        ...others.map((job) => ({ ...choiceOf(job), group: job.active ? headed : ended })),
      ].slice(0, most)
    },
    // A job that can't be read has no label, which becomes null.
    nameOf: async (id) => jobLabel((await jobs.byId([id], ['name', 'customer_name']))[0]) ?? null,
  })
}

interface Job {
  id: string
  name: string
  customer_name: string | null
  visit_no: string | null
  scheduled_date: string | null
}

const choiceOf = (job: Job) => ({
  id: job.id,
  name: jobLabel(job)!,
  facts: [job.customer_name, job.visit_no, job.scheduled_date && fmtDate(job.scheduled_date)],
})
