import { supa } from '../../core/client'
import { replaceRecord } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { type Declared, view } from '../../core/view'
import type { Estimate } from './estimate'
import { showFollowUps } from './follow-ups'
import { estimateNow, readEstimates } from './reading'
import { clearTable, drawOne, drawTable, operator } from './table'

/** What the buttons in the list and over a single estimate do: those who do it say so. */
export const actions: NonNullable<Declared<Estimate[]>['respond']> = {}

/** The estimates of the business that the page shows; on the operator's page those of all. */
export const estimates = view<Estimate[]>({
  id: 'view-estimates',
  unread: 'Your estimates could not be loaded.',
  read: (business) => readEstimates(operator.names ? undefined : business),
  draw(all) {
    drawTable(all)
    tellRest(all)
  },
  blank: clearTable,
  respond: actions,
  async renew(id, all) {
    const now = await estimateNow(id)
    replaceRecord(all, id, now as Estimate | null)
    if (now) drawOne(now as Estimate)
    else drawTable(all)
    tellRest(all)
  },
})

function tellRest(all: Estimate[]): void {
  const empty = $('est-empty')
  if (empty) empty.hidden = all.length > 0
  if (!operator.names) showFollowUps(all)
}

/** What customers answer is seen at once, wherever they do. */
export function followAnswers(business: string): void {
  const answered = { event: 'UPDATE', schema: 'public', table: 'estimates', filter: `owner=eq.${business}` } as const
  supa
    .channel(`estimates-${business}`)
    .on('postgres_changes', answered, ({ new: changed }) => estimates.renew(changed.id))
    .subscribe()
}
