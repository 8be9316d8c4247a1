import { html, type Markup } from '../../core/html'
import type { Person } from './people'

/** Beside the name of whoever is to go somewhere: work that lies ahead of somebody who has left needs another. */
export function leaverMark(all: Person[], id: string | null | undefined): Markup | false {
  const hasLeft = all.some((person) => person.id === id && person.active === false)
  return (
    hasLeft &&
    html` <span class="pill overdue" title="Archived in your team: give this to somebody else">archived</span>`
  )
}
