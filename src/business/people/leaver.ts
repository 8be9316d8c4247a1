import { html, type Markup } from '../../core/html'
import type { Person } from './people'

/** Stands beside a name where work still lies ahead: somebody who has left the team can't do it. */
export function leaverMark(all: Person[], id: string | null | undefined): Markup | false {
  const hasLeft = all.some((person) => person.id === id && person.active === false)
  return (
    hasLeft &&
    html` <span class="pill overdue" title="Archived in your team: give this to somebody else">archived</span>`
  )
}
