import { displayName } from '../../../core/format'
import { $ } from '../../../core/page'
import type { Project } from '../project'
import { projects } from '../projects'

/** The id of the project that the page shows, empty while it shows them all. */
export function currentId(): string {
  return $('jobdocs-panel')?.dataset.job ?? ''
}

export function current(): Project | undefined {
  return projects.data?.byId.get(currentId())
}

/** What somebody of the business is called, also after they left. */
export function nameOf(person: string | null | undefined): string | undefined {
  const known = projects.data?.people.get(person ?? '')
  return known && displayName(known)
}
