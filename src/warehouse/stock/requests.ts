import { askOpenDay } from '../../business/locked-books'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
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
    $<HTMLInputElement>('wh-all')!.checked = false
    draw($('wh-request-list'), html`${waiting.map(row)}`)
  },
  blank: () => $('wh-request-list')!.replaceChildren(),
  respond: {
    approve: (id) => decide(id, true),
    async reject(id, waiting) {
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
      if (await scanReceipt(requests.business)) await reload()
    },
  },
  wire() {
    const all = $<HTMLInputElement>('wh-all')!
    all.addEventListener('change', () => {
      for (const box of boxes()) box.checked = all.checked
    })
  },
})
followStock(requests)

const boxes = () => [...$('wh-request-list')!.querySelectorAll<HTMLInputElement>('[type="checkbox"]')]

async function reload(): Promise<void> {
  await requests.load()
  await margins.load()
}

async function decide(id: string, approve: boolean): Promise<void> {
  const { error } = await decideAll([id], approve)
  if (error) toast(`Couldn't save: ${explain(error.message)}`)
  await reload()
}

/** Receipts from before the books were locked wait until somebody says on which day they count; the others don't wait for them. */
async function decideAll(p_ids: string[], p_approve: boolean) {
  const answer = await supa.rpc('batch_decide_cost_requests', { p_ids, p_approve })
  const day = answer.data && (await askOpenDay('Receipts', answer.data))
  if (!day) return answer
  const { data } = await supa.rpc('list_cost_requests')
  const left = p_ids.filter((id) => data?.some((request: Request) => request.id === id))
  return supa.rpc('batch_decide_cost_requests', { p_ids: left, p_approve, p_spent_on: day })
}

async function decideTicked(approve: boolean, button: HTMLElement): Promise<void> {
  const p_ids = boxes().flatMap((box) => (box.checked ? box.value : []))
  const word = approve ? 'approve' : 'reject'
  if (p_ids.length === 0) {
    return toast(`Tick the requests you want to ${word} first (or use Select all).`)
  }
  const okText = approve ? 'Approve' : 'Reject'
  const effect = approve
    ? 'Receipt requests post to their job; material requests are only marked reviewed.'
    : 'No cost will post.'
  const title = `${okText} ${p_ids.length} request${p_ids.length > 1 ? 's' : ''}? ${effect}`
  if (!(await openDialog({ title, okText, danger: !approve }))) return
  button.removeAttribute('aria-busy')
  const answer = await busy(button, () => decideAll(p_ids, approve), 'Working…')
  if (answer?.error) toast(`Couldn't batch-${word}: ${explain(answer.error.message)}`)
  await reload()
}

async function showProof(id: string): Promise<void> {
  const { data, error } = await supa.rpc('cost_request_proof', { p_id: id })
  if (error) throw new Error(error.message)
  if (!data) return toast('No receipt image stored for this request.')
  showModal(
    html`<button type="button" class="enlarged" data-cancel aria-label="Close"><img src="${data}" alt="Receipt"></button>`,
  )
}

function row({
  id,
  created_at,
  material,
  vendor,
  has_receipt,
  job,
  location,
  qty,
  amount,
  match,
  note,
}: Request): Markup {
  const what = material || vendor || '—'
  return html`<tr data-id="${id}">
    <td><label class="tick"><input type="checkbox" value="${id}" aria-label="Select ${what}"></label></td>
    <td class="date">${fmtDate(created_at)}</td>
    <td><b>${what}</b>${has_receipt && html` <button type="button" class="btn-pay" data-do="proof" title="View receipt" aria-label="View receipt of ${what}"><i data-ic=camera></i></button>`}</td>
    <td>${job || '—'}</td>
    <td class="ac-off">${location || '—'}</td>
    <td class="num ac-off">${qty}</td>
    <td class="num"><div><b>${money(amount)}</b> ${budgetPill(match)}</div></td>
    <td class="ac-off">${note}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="approve" aria-label="Approve ${what}">Approve</button>
      <button type="button" class="mini danger" data-do="reject" title="Delete" aria-label="Delete ${what}"><i data-ic=trash></i></button></div></td></tr>`
}

function budgetPill(match: string): Markup | false {
  const within = "Within this job's estimate / contract budget"
  const over = 'Pushes this job over its estimate / contract budget'
  if (match === 'under')
    return html`<span class="pill paid" title="${within}"><span class="pic">🟢 </span>in budget</span>`
  return (
    match === 'over' && html`<span class="pill overdue" title="${over}"><span class="pic">🔴 </span>over budget</span>`
  )
}
