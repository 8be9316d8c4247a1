/*
 * Lists the cost requests that wait for a decision and lets the office approve or reject them, one
 * by one or ticked together. The ticks are kept by id apart from the table, and followTicks()
 * brings the boxes in line with them after drawing and after input. Single and joint decisions
 * both go through decideAll(), which may ask for a day and send a second time. Afterwards reload()
 * reads the requests and then the job margins, since an approved cost can change both.
 */
import { askOpenDay } from '../../business/locked-books'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { forget } from '../../core/half-done'
import { html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { showModal } from '../../core/modal'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { margins } from './margins'
import { scanReceipt } from './receipt'
import { followStock } from './shelves'
import { countWaiting } from './waiting'

interface Request {
  id: string
  created_at: string
  material: string | null
  vendor: string | null
  has_receipt: boolean
  job: string | null
  location: string | null
  qty: number | null
  amount: number
  match: string
  note: string | null
}

const all = () => $<HTMLInputElement>('wh-all')!
/** Those that are ticked: sorting and searching draw the rows anew, and of many only the first. */
const ticked = new Set<string>()

const list = heldTable<Request>({
  body: 'wh-request-list',
  called: 'cost requests',
  columns: [
    { head: '', cell: tickCell },
    { head: 'Raised', text: ({ created_at }) => fmtDate(created_at), as: 'date', sort: 'created_at' },
    { head: 'Material', text: calledOf, cell: whatCell, as: 'ac-title', sort: 'vendor' },
    { head: 'Job', text: ({ job }) => job, typed: true, sort: 'job' },
    { head: 'Location', text: ({ location }) => location, typed: true, as: 'ac-off' },
    { head: 'Qty', text: ({ qty }) => qty, as: 'num ac-off' },
    { head: 'Cost', text: ({ amount }) => money(amount), cell: costCell, as: 'num', sort: 'amount' },
    { head: 'Note', text: ({ note }) => note, typed: true, as: 'ac-off' },
    { head: '', cell: actionsCell },
  ],
  search: 'Search by vendor, material or job…',
  empty: 'No cost waits to be posted.',
})

/** Costs that wait to be posted to their job. */
export const requests: View<Request[]> = view<Request[]>({
  id: 'wh-requests',
  unread: 'The cost requests could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('list_cost_requests')
    if (error) throw new Error(error.message)
    return data
  },
  draw(waiting) {
    countWaiting('requests', waiting.length)
    $('wh-pending')!.textContent = waiting.length ? `${waiting.length} pending` : ''
    // The rows have to be there before followTicks() sets their boxes.
    list.show(waiting)
    followTicks()
  },
  blank: () => $('wh-request-list')!.replaceChildren(),
  respond: {
    approve: (id) => decide(id, true),
    async reject(id, waiting) {
      // The request is looked up before the dialog opens, so that the question can name the
      // material or vendor, the job and the amount. Empty parts are left out.
      const { material, vendor, job, amount } = waiting.find((request) => request.id === id)!
      const what = [material || vendor, job, money(amount)].filter(Boolean).join(' · ')
      const confirmed = await openDialog({
        title: 'Reject this cost request?',
        note: `${what}\nNo cost will post to the job.`,
        okText: 'Reject',
        danger: true,
      })
      if (confirmed) await decide(id, false)
    },
    proof: showProof,
    'approve-all': (_id, _waiting, button) => decideTicked(true, button),
    'reject-all': (_id, _waiting, button) => decideTicked(false, button),
    async scan() {
      // True also covers a request that was sent but not answered, so the list is read again to
      // see whether it arrived.
      if (await scanReceipt(requests.business)) await reload()
    },
  },
  wire(element) {
    // The list has followed its search by then.
    element.addEventListener('input', ({ target }) => {
      const box = target as HTMLInputElement
      // The box for all passes its state to every request found, drawn or not. Any other box
      // changes only the request whose id it carries, and typing in the search matches none.
      for (const { id } of list.found()) {
        if (box !== all() && box.value !== id) continue
        if (box.checked) ticked.add(id)
        else ticked.delete(id)
      }
      followTicks()
    })
  },
})
followStock(requests)

/** The ticked ones among those that are found. What a search leaves out isn't meant. */
const chosen = () => list.found().filter(({ id }) => ticked.has(id))

function followTicks(): void {
  for (const box of $('wh-request-list')!.querySelectorAll<HTMLInputElement>('[type="checkbox"]')) {
    // Boxes are set from the ids, so a row that is drawn later shows the right tick too.
    box.checked = ticked.has(box.value)
  }
  // With nothing found both counts are 0, and the first condition keeps the box from being ticked
  // then. Two ticked of three found leave it unticked as well.
  all().checked = chosen().length > 0 && chosen().length === list.found().length
  // It says what the rows say, also once there is another one.
  forget(all())
}

async function reload(): Promise<void> {
  await requests.load()
  await margins.load()
}

async function decide(id: string, approve: boolean): Promise<void> {
  const { error } = await decideAll([id], approve)
  if (error) toast(`Couldn't save: ${explain(error.message)}`)
  // Also after a failure, since the request may have been decided elsewhere in the meantime.
  await reload()
}

/** Receipts from before the books were locked wait until somebody says on which day they count; the others don't wait for them. */
async function decideAll(p_ids: string[], p_approve: boolean) {
  const answer = await supa.rpc('batch_decide_cost_requests', { p_ids, p_approve })
  // Without data to ask about, or without a day given in reply, the first answer stands and
  // nothing is sent again.
  const day = answer.data && (await askOpenDay('Receipts', answer.data))
  if (!day) return answer
  const { data } = await supa.rpc('list_cost_requests')
  // The first call may have decided some of the requests already. Of five sent with three done,
  // only the two still listed go out again with the day.
  const left = p_ids.filter((id) => data?.some((request: Request) => request.id === id))
  return supa.rpc('batch_decide_cost_requests', { p_ids: left, p_approve, p_spent_on: day })
}

async function decideTicked(approve: boolean, button: HTMLElement): Promise<void> {
  // Taken before the question is asked, so the number in the title and the requests sent are the
  // same, even if ticks change meanwhile.
  const p_ids = chosen().map(({ id }) => id)
  const word = approve ? 'approve' : 'reject'
  if (p_ids.length === 0) {
    return toast(`Tick the requests you want to ${word} first (or use Select all).`)
  }
  const okText = approve ? 'Approve' : 'Reject'
  const effect = approve
    ? 'Receipt requests post to their job; material requests are only marked reviewed.'
    : 'No cost will post.'
  const title = `${okText} ${p_ids.length} request${p_ids.length > 1 ? 's' : ''}? ${effect}`
  // Ends here without reloading if people cancel; their ticks stay.
  if (!(await openDialog({ title, okText, danger: !approve }))) return
  // The mark is taken off before busy() gets the button, so that it starts with an unmarked one.
  button.removeAttribute('aria-busy')
  const answer = await busy(button, () => decideAll(p_ids, approve), 'Working…')
  if (answer?.error) toast(`Couldn't batch-${word}: ${explain(answer.error.message)}`)
  await reload()
}

/**
 * The image is fetched only when somebody asks for it; the list itself carries just has_receipt.
 * The whole picture is a button that closes the dialog.
 */
async function showProof(id: string): Promise<void> {
  const { data, error } = await supa.rpc('cost_request_proof', { p_id: id })
  if (error) throw new Error(error.message)
  if (!data) return toast('No receipt image stored for this request.')
  showModal(
    html`<button type="button" class="enlarged" data-cancel aria-label="Close"><img src="${data}" alt="Receipt"></button>`,
  )
}

/**
 * Uses || so that an empty text is passed over like null: the material comes first, then the
 * vendor, then a dash.
 */
function calledOf({ material, vendor }: Request): string {
  return material || vendor || '—'
}

/**
 * Reads the tick from the set, so sorting or searching doesn't lose it. The value holds the id
 * that the input listener compares.
 */
function tickCell(request: Request): Markup {
  return html`<label class="tick"><input type="checkbox" value="${request.id}"${ticked.has(request.id) && html` checked`} aria-label="Select ${calledOf(request)}"></label>`
}

function whatCell(request: Request): Markup {
  const what = calledOf(request)
  return html`<b data-no-tr>${what}</b>${request.has_receipt && html` <button type="button" class="btn-pay" data-do="proof" title="View receipt" aria-label="View receipt of ${what}"><i data-ic=camera></i></button>`}`
}

function costCell({ amount, match }: Request): Markup {
  return html`<div><b>${money(amount)}</b> ${budgetPill(match)}</div>`
}

function actionsCell(request: Request): Markup {
  const what = calledOf(request)
  // The button labelled Delete runs the reject answer, which asks before it decides.
  return html`<div class="acts"><button type="button" class="mini" data-do="approve" aria-label="Approve ${what}">Approve</button>
    <button type="button" class="mini danger" data-do="reject" title="Delete" aria-label="Delete ${what}"><i data-ic=trash></i></button></div>`
}

/**
 * Only 'under' and 'over' get a pill. Any other match gives false, and the cell shows the amount
 * alone.
 */
function budgetPill(match: string): Markup | false {
  const within = "Within this job's estimate / contract budget"
  const over = 'Pushes this job over its estimate / contract budget'
  if (match === 'under')
    return html`<span class="pill paid" title="${within}"><span class="pic">🟢 </span>in budget</span>`
  return (
    match === 'over' && html`<span class="pill overdue" title="${over}"><span class="pic">🔴 </span>over budget</span>`
  )
}
