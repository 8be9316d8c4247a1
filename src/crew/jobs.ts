import { draw, html, type Markup } from '../core/html'
import { isOffline } from '../core/sync/replay'
import { crew, type Job, siteOf } from './context'

/** More than anybody looks through, and the phone knows the likely ones alone. */
const MOST_LISTED = 100
const SEARCHED = ['id', 'name', 'customer_name', 'address', 'lat', 'lng', 'geofence_radius_m', 'required_specialties']

/** What somebody has found beyond those. */
const found = new Map<string, Job>()

/** Whoever has chosen such a job keeps it when the others are read anew. */
export function withFound(jobs: Job[]): Job[] {
  return [...jobs, ...[...found.values()].filter(({ id }) => !jobs.some((job) => job.id === id))]
}

interface Offer {
  /** The choice of none of them. Without it one has to be chosen. */
  none?: string
  chosen?: string | null
}

/** Lets a select choose a job: the own ones first, then the others for whoever covers for somebody. Of many they are searched. */
export async function offerJobs(select: HTMLSelectElement, { none, chosen = select.value }: Offer = {}): Promise<void> {
  const others = () => crew.jobs.filter(({ id }) => !crew.myJobIds.has(id))
  const group = (label: string, jobs: Job[]) =>
    jobs.length > 0 && html`<optgroup label="${label}">${jobs.map(option)}</optgroup>`
  const first = none !== undefined && html`<option value="">${none}</option>`
  draw(select, html`${first}${group('⭐ Your jobs', crew.myJobs)}${group('Other jobs', others())}`)
  if (chosen && crew.jobName[chosen] !== undefined) select.value = chosen
  if (crew.jobs.length <= MOST_LISTED) return

  const [{ offerChoices }, { jobs }] = await Promise.all([import('../core/choices'), import('../business/jobs/jobs')])
  await offerChoices(select, {
    label: jobs.label,
    none,
    async find(text, most) {
      if (text && !isOffline()) {
        const search = { text, most, where: { active: true } }
        const more = await jobs.find(crew.profile.employer!, SEARCHED as 'id'[], search).catch(() => [])
        for (const job of more as Job[]) remember(job)
      }
      const wanted = text.toLowerCase()
      return [...crew.myJobs, ...others()]
        .filter((job) => [job.name, job.customer_name, job.address].join(' ').toLowerCase().includes(wanted))
        .slice(0, most)
        .map(({ id, name, customer_name, address }) => ({ id, name, facts: [customer_name, address] }))
    },
    nameOf: async (id) => crew.jobName[id],
  })
}

function remember(job: Job): void {
  if (crew.jobName[job.id] !== undefined) return
  found.set(job.id, job)
  crew.jobs.push(job)
  crew.jobName[job.id] = job.name
  crew.jobCoord[job.id] = siteOf(job)
}

/** The mark says that its place is known; a list can't draw icons, so people see the name alone. */
function option({ id, name, lat }: Job): Markup {
  return html`<option value="${id}" label="${name}">${name}${lat != null && ' 📍'}</option>`
}
