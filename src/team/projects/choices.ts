import { SPECIALTY_KEYS, specialtyName } from '../../business/constants'
import { nameToChoose, type Person } from '../../business/people/people'
import { draw, html, type Markup } from '../../core/html'
import type { Project } from './project'
import { crewOf, type Projects, projects } from './projects'

/** The people of the business who can be chosen, or nobody. */
export function workerOpts(people: Person[], chosen?: string | null, none = '— None —'): Markup {
  return html`<option value="">${none}</option>${people.map(
    (person) =>
      html`<option value="${person.id}"${person.id === chosen && html` selected`}>${nameToChoose(person)}</option>`,
  )}`
}

/** What the selects of a row offer, by what they do. */
const CHOICES: Record<string, (project: Project, all: Projects) => Markup> = {
  lead: ({ lead_worker }, { activeWk }) => workerOpts(activeWk, lead_worker),
  join(project, all) {
    const crew = crewOf(project, all)
    return workerOpts(
      all.activeWk.filter(({ id }) => !crew.includes(id)),
      '',
      '+ add worker',
    )
  },
  require({ required_specialties }) {
    const left = SPECIALTY_KEYS.filter((key) => !required_specialties?.includes(key))
    return html`<option value="">+ require</option>${left.map((key) => html`<option value="${key}">${specialtyName(key)}</option>`)}`
  },
}

/** Everybody's name three times in hundreds of rows would hold up the page, so a select gets its choices as it comes near. */
const near = new IntersectionObserver(
  (seen) => {
    for (const { isIntersecting, target } of seen) if (isIntersecting) fill(target as HTMLSelectElement)
  },
  { rootMargin: '2000px' },
)

export function fillWhenNear(rows: HTMLElement): void {
  for (const select of rows.querySelectorAll('select')) if (!filled.has(select)) near.observe(select)
}

const filled = new WeakSet<Element>()

function fill(select: HTMLSelectElement): void {
  near.unobserve(select)
  filled.add(select)
  const { data } = projects
  const project = data?.byId.get(select.closest<HTMLElement>('[data-id]')?.dataset.id ?? '')
  if (data && project) draw(select, CHOICES[select.dataset.do!]!(project, data))
}
