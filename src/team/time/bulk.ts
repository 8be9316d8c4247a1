/*
 * Takes a whole period through approval in one run: read, split by length, check for doubled
 * shifts, confirm, write. Each step before the write can end the run with nothing changed. The
 * rows come from the database and not from the list on screen, so the question spells out what is
 * about to be approved.
 */
import { approveShown, readDoubled } from '../../business/approving'
import { hrs, LONG_SHIFT } from '../../business/hours'
import { whatIsApproved } from '../../business/hours-approval'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { pageAll } from '../../core/reading'
import { toast } from '../../core/toast'
import { load, manager } from '../manager'
import type { Range } from '../team'

/**
 * Approves every closed shift of the range but the long ones, which need a reason each. `listed` is the person whose
 * shifts stand below the button, which is about everybody's. `done` is called before the team is read anew.
 */
export async function bulkApprove(range: Range, listed: string | undefined, done: () => void): Promise<void> {
  // Kept from the start, so that a switch to another business during the reads can be noticed
  // below.
  const { business } = manager
  // A failed read gives undefined after its message, an empty range gives an empty array; the two
  // checks below tell them apart.
  const waiting = await unapproved(business, range).catch(({ message }) =>
    toast(`Couldn't load entries: ${explain(message)}`),
  )
  if (!waiting) return
  if (!waiting.length) return toast('No unapproved time entries in this range.')
  // A shift of exactly LONG_SHIFT hours still counts as fine. With 12 waiting and 10 of them fine,
  // 2 are reported as skipped.
  const fine = waiting.filter(({ clock_in, clock_out }) => hrs(clock_in, clock_out) <= LONG_SHIFT)
  const long = waiting.length - fine.length
  if (!fine.length) {
    return toast(
      `All ${long} ${long === 1 ? 'entry is' : 'entries are'} over 16 hours (likely missed clock-outs). Approve those one at a time with a reason.`,
    )
  }
  const doubled = await readDoubled(fine).catch(({ message }) =>
    toast(`Couldn't check the entries: ${explain(message)}`),
  )
  // The operator may have gone on to another client, whose hours these aren't.
  if (!doubled || manager.business !== business) return
  const { team } = manager
  const rules = settingsOf(business)
  const skipped = `⚠ ${long} shift${long === 1 ? '' : 's'} over 16 h were SKIPPED — review those individually. `
  const everybody = `These are the shifts of the whole crew, not only of ${listed}. `
  const sure = await openDialog({
    title: `Approve ${fine.length} time ${fine.length === 1 ? 'entry' : 'entries'}?`,
    note: `${long ? skipped : ''}${listed ? everybody : ''}This can't be bulk-undone.\n\n${whatIsApproved(fine, team.nameOf, rules, doubled)}`,
    okText: 'Approve',
  })
  if (!sure) return
  // Without a successful write the view stays as it is: neither done nor the reload runs.
  if (!(await approveShown(fine))) return
  done()
  load()
}

function unapproved(business: string, { from, until }: Range) {
  return pageAll((first, last) => {
    // Built anew for each page, since every page is a request of its own with its own bounds.
    let read = supa
      .from('time_entries')
      .select(
        'id, worker, clock_in, clock_out, breaks, active_break_start, punched_until, flagged_review, correction_notes, injured, hours_accurate, worker_added',
      )
      .eq('employer', business)
      .not('clock_out', 'is', null)
      .eq('approved', false)
    // The start belongs to the range and the end doesn't, so a shift that begins exactly at the
    // boundary of two adjoining ranges falls into the later one only.
    if (from) read = read.gte('clock_in', from.toISOString())
    if (until) read = read.lt('clock_in', until.toISOString())
    // The id settles the order of shifts with the same clock-in. Without it, one could appear on
    // two pages or on none.
    return read.order('clock_in').order('id').range(first, last)
  })
}
