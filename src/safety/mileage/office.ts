/*
 * Keeps the office's table of drives and its list of what is still owed to people for mileage and
 * receipts. One view reads both, draws a sum per person above a row per drive, and answers the
 * buttons in that markup. Marking something as reimbursed goes through a fresh load, a
 * confirmation, a database call and another load, so the figures on screen come from the database
 * rather than from sums made here. The CSV export is built from the same loaded data.
 */
import { jobs } from '../../business/jobs/jobs'
import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fixed, fmtDate, money, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { type Cell, csvText, downloadCSV } from '../../core/lists/csv'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { midnight } from '../hub/firm'

type Tables = Database['public']['Tables']
type Drive = Tables['mileage_logs']['Row']
type Job = Pick<Tables['jobs']['Row'], 'id' | 'name' | 'visit_no'>

interface Claims {
  drives: Drive[]
  /** The jobs that they drove to. */
  jobs: Map<string, Job>
  /**
   * By worker, for the people in `drives` only. The entries in `owing` and `receipts` bring their
   * own names.
   */
  names: Map<string, string>
  owing: { worker: string; name: string; km: number; amount: number }[]
  /** Approved receipts for what people bought with their own money. */
  receipts: { worker: string; name: string; receipts: number; amount: number }[]
}

/**
 * Limits the rows of the table alone. With 350 drives loaded, the table shows the newest 200 and
 * the export still holds 350.
 */
const SHOWN = 200

/** What the crews drove and bought for work, and what of it is still to be paid back. */
const claims = view<Claims>({
  id: 'ox-mileage',
  unread: 'The mileage claims could not be loaded.',
  async read(business) {
    // The three reads don't need each other, so they run together. The drives are sorted by day
    // and then by `id`, because several can share a day, and without a fixed order among them a
    // row could turn up on two pages or on none.
    const [drives, owing, receipts] = await Promise.all([
      pageAll<Drive>((from, to) =>
        supa
          .from('mileage_logs')
          .select('*')
          .eq('employer', business)
          .gte('log_date', today10(midnight(90)))
          .order('log_date', { ascending: false })
          .order('id')
          .range(from, to),
      ),
      supa.rpc('mileage_owing'),
      supa.rpc('receipts_owing'),
    ])
    // The client hands back a refused call as `error` instead of throwing. Without this check the
    // `data` of a failed call would be taken for a list of claims.
    const refused = owing.error ?? receipts.error
    if (refused) throw new Error(refused.message)
    // Has to wait for the drives, since they say which jobs and people to look up.
    const [driven, names] = await Promise.all([readJobs(drives), namesOf(drives.map(({ worker }) => worker))])
    return {
      drives,
      jobs: driven,
      names,
      owing: owing.data as Claims['owing'],
      receipts: receipts.data as Claims['receipts'],
    }
  },
  draw(data) {
    const { drives, owing, receipts } = data
    const settled = html`<li><span class="pill paid">All logged drives are reimbursed ✓</span></li>`
    // Three cases: somebody is owed mileage and gets a line, nobody is owed but there are drives,
    // so the settled line shows, or there are no drives at all and the line stays away. Receipts
    // are listed after it in each case.
    const ofDrives = owing.length ? html`${owing.map(owed)}` : html`${drives.length > 0 && settled}`
    draw($('ox-mi-sum'), html`${ofDrives}${receipts.map(bought)}`)
    // The cell spans the seven columns that `row` fills, so a column added there has to be counted
    // here too.
    const none = html`<tr data-nohit><td colspan="7">No drives logged in the last 90 days. Workers log them from My visits → Mileage.</td></tr>`
    draw($('ox-mi-list'), drives.length ? html`${drives.slice(0, SHOWN).map((drive) => row(drive, data))}` : none)
  },
  blank() {
    $('ox-mi-list')?.replaceChildren()
    $('ox-mi-sum')?.replaceChildren()
  },
  respond: {
    // The entry is looked up again after the load, because the amount on screen may be old. If the
    // worker is no longer among those owed, nothing opens.
    async settle(worker) {
      // All that is owed by now is marked, so that is what has to be paid back.
      await claims.load()
      const owed = claims.data!.owing.find((entry) => entry.worker === worker)
      if (owed) await settle(owed)
    },
    async payBack(worker) {
      await claims.load()
      const owed = claims.data!.receipts.find((entry) => entry.worker === worker)
      if (owed) await payBack(owed)
    },
    // Takes the loaded data whole, without the cut at `SHOWN`.
    csv: (_id, data) => downloadCSV(`mileage-${today10()}.csv`, cellsOf(data), withHeads),
  },
})

/** Drives to a one-time visit are known by its number. */
async function readJobs(drives: Drive[]): Promise<Claims['jobs']> {
  const driven = await jobs.byId(
    drives.map(({ job_id }) => job_id),
    ['name', 'visit_no'],
  )
  return new Map(driven.map((job) => [job.id, job]))
}

function owed({ worker, name, km, amount }: Claims['owing'][number]): Markup {
  // `data-do` has to match a key under `respond`, and `data-id` carries the worker whom that
  // handler looks up.
  return html`<li data-id="${worker}"><div><b data-no-tr>${name}</b><small>${fixed(km, 1)} km · ${money(amount)} owed</small></div>
    <button type="button" class="mini" data-do="settle" aria-label="Mark reimbursed: ${name}">Mark reimbursed</button></li>`
}

function bought({ worker, name, receipts, amount }: Claims['receipts'][number]): Markup {
  return html`<li data-id="${worker}"><div><b data-no-tr>${name}</b><small>${count(receipts)} · ${money(amount)} owed</small></div>
    <button type="button" class="mini" data-do="payBack" aria-label="Mark reimbursed: receipts of ${name}">Mark reimbursed</button></li>`
}

const count = (receipts: number) => `${receipts} receipt${receipts === 1 ? '' : 's'}`

function row(drive: Drive, { jobs, names }: Claims): Markup {
  // A drive with a known job shows its visit number and name. Otherwise its purpose stands there,
  // or a dash. An `amount` of 0 is still shown as money, since only a missing one becomes a dash.
  const { log_date, worker, job_id, purpose, from_label, to_label, km, amount, reimbursed_at } = drive
  const job = jobs.get(job_id ?? '')
  return html`<tr><td class="date" data-label="Date">${fmtDate(log_date)}</td>
    <td class="ac-title"><b data-no-tr>${names.get(worker) ?? 'Worker'}</b></td>
    <td class="ac-off">${job ? html`<b>${job.visit_no || 'visit'}</b> <small data-no-tr>${job.name}</small>` : purpose || '—'}</td>
    <td class="ac-lead"><div>${from_label || '—'} → ${to_label || '—'}</div></td>
    <td class="num" data-label="km">${fixed(km, 1)}</td>
    <td class="num" data-label="Value">${amount == null ? '—' : money(amount)}</td>
    <td>${reimbursed_at ? html`<span class="pill paid">reimbursed</span>` : html`<span class="pill unpaid">owed</span>`}</td></tr>`
}

/**
 * `km` and `amount` are renamed here because the database's answer brings its own values under
 * those names further down.
 */
async function settle({ worker, name, km: owedFor, amount: owing }: Claims['owing'][number]): Promise<void> {
  const confirmed = await openDialog({
    title: `Mark ${name}'s outstanding drives as reimbursed?`,
    note: `${fixed(owedFor, 1)} km · ${money(owing)}\nThis records that you've paid the mileage back — it doesn't create a payment.`,
    okText: 'Continue',
  })
  if (!confirmed) return
  // Sends the amount that was just confirmed along with the worker, so the database is told which
  // sum the office agreed to.
  const { data, error } = await supa.rpc('mark_mileage_reimbursed', { p_worker: worker, p_amount: owing })
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  else {
    // The message quotes the counts in the answer, not those in the dialog, so it tells what was
    // marked.
    const { drives, km, amount } = data as { drives: number; km: number; amount: number }
    toast(`Marked ${drives} drive(s) — ${km} km, ${money(amount)} — as reimbursed to ${name}.`)
  }
  // Runs after a refusal as well, so the list is read anew either way.
  await claims.load()
}

async function payBack({ worker, name, receipts, amount }: Claims['receipts'][number]): Promise<void> {
  const confirmed = await openDialog({
    title: `Mark ${name}'s approved receipts as reimbursed?`,
    note: `${count(receipts)} · ${money(amount)}\nThis records that you've paid the money back — it doesn't create a payment.`,
    okText: 'Continue',
  })
  if (!confirmed) return
  const { error } = await supa.rpc('mark_receipts_reimbursed', { p_worker: worker, p_amount: amount })
  // Unlike in `settle`, the figures come from the entry that was confirmed, as only `error` is
  // taken from this call.
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  else toast(`Marked ${count(receipts)}, ${money(amount)}, as reimbursed to ${name}.`)
  await claims.load()
}

/**
 * The order has to match the cells in `cellsOf`. Nothing checks this, and a column moved in one
 * place alone would put values under the wrong heading.
 */
const HEADS = ['date', 'worker', 'visit', 'from', 'to', 'purpose', 'km', 'value', 'reimbursed']
const withHeads = (rows: Cell[][]) => `${HEADS.join(',')}\n${csvText(rows)}`

function cellsOf({ drives, jobs, names }: Claims): Cell[][] {
  // Numbers are written with fixed decimals and no unit: 12.34 km becomes 12.3. A missing amount,
  // visit or reimbursement leaves its cell undefined instead of showing the table's dash. Of the
  // reimbursement time only the first ten characters, the day, are kept.
  return drives.map((drive) => [
    drive.log_date,
    names.get(drive.worker) ?? 'Worker',
    jobs.get(drive.job_id ?? '')?.visit_no,
    drive.from_label,
    drive.to_label,
    drive.purpose,
    drive.km.toFixed(1),
    drive.amount?.toFixed(2),
    drive.reimbursed_at?.slice(0, 10),
  ])
}
