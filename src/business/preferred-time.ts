import { fmtDate } from '../core/format'

/** A customer's request as people read it: the day they wish for, which its first line holds as forms give it, is written out. */
export function asRequested(text: string): string {
  return text.replace(/^(📅 Preferred: )(\d{4}-\d\d-\d\d)/u, (_, label: string, day: string) => label + fmtDate(day))
}
