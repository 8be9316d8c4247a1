import { withWishedTime } from '../wishes'

/** What somebody typed into the form. */
export interface Report {
  name: string
  email: string
  location: string
  priority?: string
  issue: string
  date: string
  time: string
}

const LONGEST_TITLE = 60

/** The request as the office gets it. */
export function requestOf({ name, email, location, priority, issue, date, time }: Report, photo: string) {
  return {
    name: name.trim(),
    email: email.trim(),
    location: location.trim(),
    priority: priority || 'standard',
    notes: issue.trim() && withWishedTime(issue, { date, time }),
    title: titleOf(issue.trim()),
    photo: photo || null,
  }
}

/** The beginning of a long text. It is cut between characters: half a pictograph is no text. */
function titleOf(issue: string): string {
  const signs = [...issue]
  return signs.length > LONGEST_TITLE ? `${signs.slice(0, LONGEST_TITLE - 3).join('')}…` : issue
}
