/*
 * Lets somebody on site log extra work, with photos, clocked hours and a customer's signature,
 * send it to the office and follow what became of it. The form holds one order at a time, known by
 * an id that is made before anything is sent. Several steps wait for the network, and meanwhile
 * the form may have moved on to another order, so each remembers the id it began with and compares
 * it afterwards. Photos are stored before the order that names them, and the list is read again
 * once the order has been handed over.
 */
import { crewView } from '../../business/crew-views'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { readPhoto, uploadPhoto } from '../../core/device/photos'
import { attachSigPad } from '../../core/device/signature'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { onPill } from '../../core/label'
import type { FormPage } from '../../core/lists/form-page'
import { publish, WF } from '../../core/namespace'
import { $, say, setBadge } from '../../core/page'
import { rightNow } from '../../core/right-time'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { formLines, type Lines, typedIn } from '../lines'
import { isWaiting, offerNames, offerProjects, orderDrafts, orderForm, readOwn, sendOrder } from '../sending'
import { type Line, lineIn } from './line'

type Tables = Database['public']['Tables']
type Order = Pick<
  Tables['work_orders']['Row'],
  'id' | 'job_id' | 'title' | 'customer_name' | 'line_items' | 'status'
> & {
  created_at?: string | null
  /** Work that the office handed over, not what somebody logged. */
  from_office?: boolean
}

type Clocked = Pick<Tables['time_entries']['Row'], 'id' | 'clock_in' | 'clock_out' | 'breaks'> & { is_open: boolean }

const STATES: Record<string, [pill: string, text: string]> = {
  pending_review: ['unpaid', 'awaiting office'],
  partially_invoiced: ['sent', '◐ part-invoiced'],
  fully_invoiced: ['paid', '✓ invoiced'],
  rejected: ['overdue', 'declined'],
}

declare module '../../core/namespace' {
  interface Namespace {
    wireWorkOrders?: typeof wireWorkOrders
  }
}

/**
 * These three are set in wire, which has to run before the form can be opened.
 */
let page: FormPage
let lines: Lines<Partial<Line>>
let drafts: ReturnType<typeof orderDrafts>
/** The id that the order in the form will have, and its photos, each with its place in the files once it is there. */
let id = ''
let photos: { picture: string; path?: string }[] = []
/**
 * Settles when the photo picked last has been read. storePhotos waits for it, so a picture picked
 * just before sending still goes along.
 */
let taking: Promise<unknown> = Promise.resolve()

/** The extra work that somebody logged on site, and what became of it. */
const orders = view<Order[]>({
  id: 'view-work-order',
  unread: 'Your work orders could not be loaded.',
  read: (person) => readOwn('work_orders', person, () => crewView<Order[]>('extra_work')),
  draw: drawOrders,
  blank: () => $('wo-list')!.replaceChildren(),
  wire,
  respond: { view: (order) => print(order) },
})

/** Reads the orders anew, also while another view is showing: the menu counts those that wait for the office. */
function wireWorkOrders(): Promise<void> {
  return orders.open(WF.worker!.user.id)
}

function wire(): void {
  lines = formLines($('wo-items')!, itemRow)
  page = orderForm('wo', 'New work order', openForm, submit)
  drafts = orderDrafts('wo', {
    table: 'work_orders',
    called: 'work order',
    texts: ['project-sel', 'customer', 'title', 'client-name', 'note'],
    isNew: () => true,
    // Given as functions, since id is replaced for each order and the draft has to follow the
    // current one.
    id: () => id,
    lines: () => lines,
    begin,
  })
  $('wo-add-item')!.addEventListener('click', () => lines.add().querySelector('input')!.focus())
  $('wo-add-hours')!.addEventListener('click', ({ currentTarget }) => busy(currentTarget as HTMLElement, addHours))
  $('wo-photo')!.addEventListener('change', ({ target }) => {
    const field = target as HTMLInputElement
    // The file is taken out before the field is cleared, because clearing empties its list of
    // files.
    const [file] = field.files ?? []
    // The same picture can be taken again.
    field.value = ''
    if (file) taking = takePhoto(file)
  })
}

function drawOrders(all: Order[]): void {
  // Orders that the office handed over carry the same status but wait for the crew's side, so they
  // are not counted.
  setBadge(
    'badge-workorders',
    all.filter(({ status, from_office }) => status === 'pending_review' && !from_office).length,
  )
  offerNames(
    'wo-customers',
    [...WF.worker!.jobs, ...all].map(({ customer_name }) => customer_name),
  )
  draw($('wo-list'), html`${all.length ? all.map(orderRow) : html`<li>No work orders yet.</li>`}`)
}

function stateOf({ status, from_office }: Order): [pill: string, text: string] {
  // The table below would call this "awaiting office", which is wrong for an order that came from
  // there.
  if (from_office && status === 'pending_review') return ['sent', 'from the office']
  return STATES[status] ?? ['', status]
}

function orderRow(order: Order): Markup {
  const { id, title, customer_name, job_id, line_items, created_at } = order
  // The lines are stored as JSON, so their type promises no array; anything else counts as no
  // lines.
  const count = Array.isArray(line_items) ? line_items.length : 0
  const facts = [WF.worker!.jobName[job_id ?? ''] ?? 'Project', customer_name, `${count} line${count === 1 ? '' : 's'}`]
  // Whether it is still on this phone is asked first: an unsent order already carries the status
  // pending_review and would otherwise look as if the office had it.
  const [pill, text] = isWaiting(order) ? ['draft', 'not sent yet'] : stateOf(order)
  return html`<li data-id="${id}">
    <div><small>${created_at ? fmtDate(created_at) : 'On this phone'}</small><b data-no-tr>${title || 'Work order'}</b>
      <small>${facts.filter(Boolean).join(' · ')}</small><span class="pill ${pill}">${onPill(text)}</span></div>
    <div class="acts"><button type="button" class="btn quiet" data-do="view" aria-label="View ${title || 'work order'}">View</button></div></li>`
}

function openForm(): void {
  // keepDraft goes before begin, which resets the very fields, lines and id that a draft is made
  // of. offerDraft comes after it, so that nothing it fills in is wiped again.
  drafts.keepDraft()
  begin(uuid())
  drafts.offerDraft()
  page.open()
  // Only now it is known how wide it is.
  attachSigPad($<HTMLCanvasElement>('wo-sig-pad'), $('wo-sig-clear'))
}

/**
 * Empties the form for an order with the given id. Changing the id also cuts off whatever is still
 * under way for the previous order: a photo being read or hours being fetched no longer land in
 * the form.
 */
function begin(order: string): void {
  id = order
  // A new array, not the old one emptied: storePhotos may still be working through that.
  photos = []
  $<HTMLFormElement>('wo-form')!.reset()
  offerProjects('wo')
  lines.fill()
  showPhotos()
  say('wo-msg')
}

function itemRow({ description, qty, unit, kind, shifts }: Partial<Line> = {}): Markup {
  // The shift ids stand in the row joined by commas, as "a,b", and lineIn splits them again. So
  // hours that came from the clock stay tied to their line while it is edited.
  return html`<tr${shifts && html` data-shifts="${String(shifts)}"`}>
    <td><input name="description" placeholder="What was done / used" aria-label="What was done / used" autocomplete="off" value="${description}"></td>
    <td class="q" data-label="Qty"><input name="qty" inputmode="decimal" placeholder="qty" aria-label="Quantity" value="${qty}"></td>
    <td class="q" data-label="Unit"><input name="unit" placeholder="hr, ea" aria-label="Unit (hr, ea)" autocomplete="off" value="${unit}"></td>
    <td class="r" data-label="Kind"><select name="kind" aria-label="Kind"><option value="labor">Labor</option><option value="material"${kind === 'material' && html` selected`}>Material</option></select></td>
    <td class="d"><button type="button" class="mini" data-remove title="Delete" aria-label="Delete"><i data-ic=close></i></button></td></tr>`
}

async function takePhoto(file: File): Promise<void> {
  const order = id
  const picture = await readPhoto(file)
  // Nothing is added when the picture could not be read, or when the form holds another order by
  // now.
  if (!picture || order !== id) return
  photos.push({ picture })
  showPhotos()
}

function showPhotos(): void {
  draw($('wo-photo-prev'), html`${photos.map(({ picture }) => html`<img src="${picture}" alt="Photo of the work">`)}`)
}

/** Adds what the person has worked on the project and nobody has asked the customer for, as the clock knows it. */
async function addHours(): Promise<void> {
  const project = $<HTMLSelectElement>('wo-project-sel')!
  // Both are remembered before the request, to be compared with the form when the answer comes.
  const [order, job] = [id, project.value]
  if (!job) return say('wo-msg', 'Pick a project first.', 'err')
  const { data, error } = await supa.rpc('own_hours', { p_job: job }).retry(false)
  // They belong neither to the next order nor to another project.
  if (order !== id || job !== project.value) return
  if (error)
    return say('wo-msg', 'Your hours could not be read. Type them in, or try again when there is signal.', 'err')
  const all = data as Clocked[]
  // An order that still waits on this phone is known here alone, and so is the one in the form.
  const sent = (orders.data ?? []).filter(isWaiting).flatMap(({ line_items }) => line_items as Partial<Line>[])
  const waiting = [...sent, ...lines.rows().map((row) => lineIn(typedIn(row)))]
  // Shifts named by an unsent order or by a row in the form are taken, so a second press adds
  // nothing twice. Once such a row is gone from the form, its shifts can be added again.
  const taken = new Set(waiting.flatMap(({ shifts = [] }) => shifts))
  const open = all.filter(({ id, is_open }) => is_open && !taken.has(id))
  // Rounded once, after adding up: shifts of 7.5 and 2.333 hours give 9.83.
  const qty = Math.round(open.reduce((sum, shift) => sum + WF.worker!.netT(shift), 0) * 100) / 100
  // Nothing clocked at all and nothing left over get different messages, so the full list is
  // looked at before the sum.
  if (!all.length) return say('wo-msg', 'No clocked hours found on this project yet.')
  if (!qty) return say('wo-msg', 'Your hours on this project are in a work order or on an invoice already.')
  // The line carries the ids of its shifts, which is how these hours are later known to be taken.
  lines.add({ description: 'On-site labor', qty, unit: 'hr', shifts: open.map(({ id }) => id) })
  say('wo-msg', `Added ${qty} h of your clocked time — adjust if needed.`, 'ok')
}

async function submit(): Promise<void> {
  const typed = (name: string) => $<HTMLInputElement>(`wo-${name}`)!.value.trim()
  // Rows without a description are dropped silently, even if they have a quantity; an order needs
  // at least one that is left.
  const line_items = lines.rows().flatMap((row) => {
    const line = lineIn(typedIn(row))
    return line.description ? [line] : []
  })
  const job = typed('project-sel')
  if (!job) return say('wo-msg', 'Pick a project.', 'err')
  if (!line_items.length) return say('wo-msg', 'Add at least one work line.', 'err')
  const { user, profile, jobs } = WF.worker!
  // The id and the whole row are fixed before the first wait, so typing in the form afterwards
  // doesn't change what is sent.
  const sent = id
  const pad = $<HTMLCanvasElement>('wo-sig-pad')!
  const name = typed('client-name')
  // An empty customer field falls back to the customer of the chosen job. Signature and time are
  // added together or not at all; a typed name goes along even without a signature.
  const row = {
    id: sent,
    employer: profile.employer ?? null,
    job_id: job,
    created_by: user.id,
    customer_name: typed('customer') || jobs.find(({ id }) => id === job)?.customer_name || null,
    title: typed('title') || null,
    line_items,
    note: typed('note') || null,
    status: 'pending_review',
    ...(pad._drawn && {
      client_signature: pad.toDataURL('image/png'),
      // The paper is worth nothing with the date of a phone whose clock is wrong.
      client_signed_at: rightNow().toISOString(),
    }),
    ...((pad._drawn || name) && { client_name: name || null }),
  }
  // Handed over as a function, so the photos are stored when sendOrder asks for the row. Without
  // photos the row has no such field.
  const compose = async () => {
    const stored = await storePhotos(sent)
    return stored.length ? { ...row, photos: stored } : row
  }
  // When the order could not be handed over, form and draft stay as they are for another try.
  if (!(await sendOrder('wo', 'work_orders', compose, 'Sent to the office ✓'))) return
  // The draft is cleared only while the form still holds the order that was sent; otherwise it
  // belongs to the next one.
  if (id === sent) drafts.clearDraft()
  // The form stays for a moment so that the message can be read. The id is compared again when the
  // time is up, as a new order may have been begun by then.
  setTimeout(() => id === sent && page.close(), 800)
  await orders.load()
}

/** Puts the photos among the files of the business. From the first that can't be stored now they travel inside the order. */
async function storePhotos(order: string): Promise<string[]> {
  // Somebody may begin the next order before this one is sent.
  const own = photos
  // own is the same array that takePhoto adds to, so a picture still being read is in it before
  // the loop starts, provided the form has not moved on.
  await taking
  for (const photo of own) {
    // A photo stored in an earlier try keeps its path and is not sent up twice.
    if (photo.path) continue
    const path = `${WF.worker!.profile.employer ?? 'anon'}/wo_${order}_${Date.now()}_${Math.floor(Math.random() * 10_000)}.jpg`
    // If the second of three photos fails, the third isn't tried: the result is one path followed
    // by two pictures.
    if (!(await uploadPhoto(photo.picture, path))) break
    photo.path = path
  }
  return own.map(({ path, picture }) => path ?? picture)
}

async function print(order: string): Promise<void> {
  const { data } = await supa.from('crew_work_orders').select('*').eq('id', order).maybeSingle()
  // A failed request and an order that isn't found both leave data empty and get the same message.
  if (!data) return toast("Couldn't load that work order.")
  const { profile, jobName } = WF.worker!
  const project = jobName[data.job_id ?? '']
  const raisedBy = data.from_office ? 'the office' : profile.full_name || 'field'
  await run('_printWorkOrderFieldDoc', data, profile.employer!, project, raisedBy)
}

publish({ wireWorkOrders })
