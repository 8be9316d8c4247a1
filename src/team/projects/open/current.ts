import { displayName } from '../../../core/format'
import { $, say } from '../../../core/page'
import { toast } from '../../../core/toast'
import type { Billed, Project } from '../project'
import { projects } from '../projects'

/** The id of the project that the page shows, empty while it shows them all. */
export function currentId(): string {
  return $('jobdocs-panel')?.dataset.job ?? ''
}

/** Tells how something went, also when somebody has gone on to another project by then; what is still under way they needn't hear. */
export function telling(line: string, { id, name }: Pick<Project, 'id' | 'name'>) {
  return (text?: string, kind?: 'ok' | 'err') => {
    if (currentId() === id) say(line, text, kind)
    else if (kind && text) toast(`${name}: ${text}`)
  }
}

/** A part of the open project. Once that is closed, nothing of it is read any more. */
export const partOf = (id: string) => () => (currentId() ? $(id) : null)

export function current(): Project | undefined {
  return projects.data?.byId.get(currentId())
}

/** What was invoiced for a project, what came in and what can be drawn, the same wherever it shows. */
export function billedOf({ id }: Project): Billed {
  return projects.data?.signals.billedByJob.get(id) ?? { amount: 0, collected: 0, to_draw: 0, unbilled: 0, drawn: 0 }
}

/** What somebody of the business is called, also after they left. */
export function nameOf(person: string | null | undefined): string | undefined {
  const known = projects.data?.people.get(person ?? '')
  return known && displayName(known)
}
