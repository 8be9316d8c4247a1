/*
 * Moves what is recorded for one worker onto another by the database function `merge_worker`.
 * `_mergeWorkers` lists the people from `candidates`, has two of them picked in one dialog and
 * confirmed in a second, and hands both to `merge`. That one makes the call, logs it and reads the
 * team anew. Which of the two goes and which stays is settled by the order `from`, `to` all the
 * way through.
 */
import { logAudit } from '../../business/audit'
import { byWorker, paidToDate } from '../../business/pay'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { money } from '../../core/format'
import { toast } from '../../core/toast'
import { load, manager } from '../manager'
import { factsOfNamesakes } from '../namesakes'
import type { Ledger } from '../team'
import { allBalances } from './figures'
import { mayChangePay } from './rights'

/**
 * One choice in both selects. `value` is the worker id that the database gets, `label` tells
 * similar records apart in the dialogs, and `name` goes into the warning and the audit log.
 */
interface Candidate {
  value: string
  label: string
  name: string
  /** Whether the person signs in with this record. */
  signsIn: boolean
}

/** Makes one person of two records that the business keeps of them. */
export async function _mergeWorkers(ledger: Ledger): Promise<void> {
  if (!mayChangePay()) return
  const options = candidates(ledger)
  if (options.length < 2) return toast('You need at least two worker/payment records to merge.')
  const values = await openDialog({
    title: '🔀 Merge duplicate worker',
    note: 'Move ALL records (payments, hours, tasks) from a DUPLICATE worker onto the one you keep, then retire the duplicate. Tip: the duplicate usually shows payments but $0 earned; keep the one that shows the hours.',
    fields: [
      { name: 'from', label: 'Duplicate to REMOVE', type: 'select', options },
      { name: 'to', label: 'KEEP this worker (records move here)', type: 'select', options },
    ],
    // An empty pick is caught before the comparison, as two empty ones would otherwise be called
    // the same worker.
    validate: ({ from, to }) => (!from || !to ? 'Pick both workers.' : from === to && 'Pick two different workers.'),
    okText: 'Merge',
  })
  if (!values) return
  // Both ids are found again because the selects offer these very `options` and `validate` lets no
  // empty pick through. The `!` and the cast rest on that.
  const [from, to] = [values.from, values.to].map((id) => options.find(({ value }) => value === id)!) as [
    Candidate,
    Candidate,
  ]
  // Goes into the note only if the record that goes signs in and the kept one does not.
  const locksOut = `⚠ ${from.name} signs in with the record that goes, and couldn't use the app any more. Cancel and swap the two to keep their login.\n\n`
  const sure = await openDialog({
    title: 'Merge records',
    note: `${from.signsIn && !to.signsIn ? locksOut : ''}FROM:  ${from.label}\nINTO:  ${to.label}\n\nAll payments/hours/tasks move to the kept worker and the duplicate is deactivated. Continue?`,
    okText: 'Continue',
    danger: true,
  })
  if (sure) await merge(from, to)
}

async function merge(from: Candidate, to: Candidate): Promise<void> {
  const { data, error } = await supa.rpc('merge_worker', { p_from: from.value, p_to: to.value })
  if (error) return toast(`Couldn't merge: ${explain(error.message)}`)
  // The counts may be lacking, and the message then says 0.
  const moved = data as { payments?: number; time_entries?: number } | null
  void logAudit('payroll', 'merge', to.value, to.name)
  toast(
    `✓ Merged. Moved ${moved?.payments ?? 0} payment(s) and ${moved?.time_entries ?? 0} shift(s) onto the kept worker; the duplicate is retired.`,
  )
  await load()
}

/** The team, and whoever was paid without being on it. */
function candidates(team: Ledger): Candidate[] {
  const facts = factsOfNamesakes(team.workers)
  // A record that is not `managed` counts as one its owner signs in with.
  const known = allBalances(team, settingsOf(manager.business)).map(({ person, name, earned, paid }) => ({
    value: person.id,
    name,
    signsIn: !person.managed,
    label: `${[name, facts.get(person.id)].filter(Boolean).join(' · ')}  ·  earned ${money(earned)} / paid ${money(paid)}`,
  }))
  const onTeam = new Set(known.map(({ value }) => value))
  // Whoever has a balance above is left out here, so that nobody is offered twice.
  const others = [...byWorker(team.pays)].filter(([worker]) => !onTeam.has(worker))
  return [
    ...known,
    ...others.map(([value, pays]) => {
      // Without a known name the first eight characters of the id still tell two such workers
      // apart.
      const name = team.nameOf.get(value) ?? `Unlisted worker ${value.slice(0, 8)}`
      return {
        value,
        name,
        signsIn: false,
        label: `${name}  ·  paid ${money(paidToDate(pays).paid)}  (off-roster — likely the duplicate)`,
      }
    }),
  ]
}
