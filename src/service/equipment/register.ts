/*
 * Runs the equipment page of a business: the figures, a list that can be searched and filtered,
 * and the dialogs to add, edit, check out, service or retire an item. One read gathers items,
 * people and job names into a Register, which show draws and which the handlers get back on a
 * press. Changes of status go through move with the old status sent along, edits through
 * saveChanges and new items through saveNew. A dialog's save answers with nothing when it went
 * well and with a sentence for the user when it failed.
 */
import { offerJobs } from '../../business/jobs/choices'
import { jobNamesOf } from '../../business/jobs/names'
import { nameToChoose, type Person, readPeople, whoWorks } from '../../business/people/people'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { hydratePhotos, storePhoto } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { actionsButton, chooseAction } from '../../core/sheet'
import { type View, view } from '../../core/view'
import { chosenChip, wireChips } from '../choices'
import { saveChanges } from '../written'
import { card, serviceLine } from './card'
import { svcDue } from './due'
import { showHistory } from './history'
import { CATS, holderOf, type Item, jobOf, move, moved, type Register, readItems, searchText } from './item'
import { exportRegister, printRegister } from './paper'

declare module '../../core/namespace' {
  interface Namespace {
    initEquip?: typeof initEquip
  }
}

declare global {
  interface Window {
    __reloadEquip?: () => Promise<void>
  }
}

/** The tools of a business: who has them, where they are and when they are serviced. */
const register: View<Register> = view<Register>({
  id: 'view-equipment',
  unread: 'Your equipment could not be loaded.',
  async read(business) {
    const [items, people] = await Promise.all([readItems(business), readPeople(business)])
    // Job names have to wait for the items, since the ids to look up are their assigned_job
    // values; items and people don't depend on each other and are read together.
    return { items, people, jobs: await jobNamesOf(items.map(({ assigned_job }) => assigned_job)) }
  },
  draw: show,
  wire() {
    // Neither the search text nor the chosen chip is kept in a variable: show reads both from the
    // page at each drawing, so a redraw is all a change needs.
    $('equip-find')!.addEventListener('input', register.redraw)
    wireChips('equip-chips', register.redraw)
  },
  respond: {
    // There is nothing to do here but answer true, which has the list read again, as it does after
    // moved.
    refresh: () => true,
    csv: (_id, data) => exportRegister(data),
    register: (_id, data) => printRegister(register.business, data),
    add: () => addOrEdit(),
    checkout: (id, data) => checkOut(named(id, data.items), data),
    checkin: (id, { items }) =>
      moved(named(id, items), { action: 'checkin', status: 'available' }, "Couldn't check in"),
    actions: (id, { items, people }) => offerMore(named(id, items), people),
  },
})

/**
 * A business that is already set on the view wins over __effTenant, which serves only as long as
 * there is none.
 */
const initEquip = () => register.open(register.business || window.__effTenant || '')
window.__reloadEquip = register.load
const named = (id: string, items: Item[]) => items.find((item) => item.id === id)!

function show(data: Register, element: HTMLElement): void {
  const { items } = data
  // The figures count the whole register and not the filtered list, so they stay the same while
  // somebody types a search.
  const free = items.filter(({ status }) => status === 'available').length
  const out = items.filter(({ status }) => status === 'in_use').length
  // Retiring sends no new service date, so a retired item may still carry an old one; without the
  // status test it would go on being counted as needing service.
  const due = items.filter(({ status, next_service }) => status !== 'retired' && svcDue(next_service)).length
  draw(
    $('equip-figures'),
    html`<div class="tile"><span>Total assets</span><b>${items.length}</b></div>
      <div class="tile ${free > 0 && 'good'}"><span>Available</span><b>${free}</b></div>
      <div class="tile ${out > 0 && 'warn'}"><span>Checked out</span><b>${out}</b></div>
      <div class="tile ${due > 0 && 'late'}"><span>Needs service</span><b>${due}</b></div>`,
  )
  // The test is on all items rather than those shown, because the export and the print cover the
  // whole register whatever the filter.
  for (const name of ['csv', 'register'])
    element.querySelector<HTMLElement>(`[data-do="${name}"]`)!.hidden = !items.length
  const status = chosenChip('equip-chips')
  const wanted = $<HTMLInputElement>('equip-find')!.value.trim().toLowerCase()
  // searchText is in lower case, which is why wanted is too. It joins name, identifier, category
  // and location with spaces, so a search can run across fields: "hammer sn-4" finds a "Rotary
  // hammer" tagged "SN-4". With no chip chosen every status passes.
  const shown = items.filter((item) => (!status || item.status === status) && searchText(item).includes(wanted))
  const list = $('equip-list')!
  draw(list, html`${shown.length ? shown.map((item) => row(item, data)) : nothing(items.length > 0)}`)
  void hydratePhotos(list)
}

function nothing(filtered: boolean): Markup {
  if (filtered) return html`<li class="none">No assets match this filter.</li>`
  return html`<li class="none" data-term-scope><span>No equipment yet. Hit <b>${pictured('＋ Add equipment')}</b> to build your tool &amp; asset register — then your crew can check items out from the field, and you'll always know who has what.</span></li>`
}

function row(item: Item, data: Register): Markup {
  const { status, location, notes } = item
  const holder = holderOf(item, data.people)
  const job = jobOf(item, data)
  // A holder comes before a job and a job before the location: with both, the line names the
  // person and then the job; with a job alone, the job. The location shows only when neither has a
  // name to show.
  const where = holder
    ? html`<i data-ic=user></i><span>With <b data-no-tr>${holder}</b>${job && html` · ${theirs(job)}`}</span>`
    : job
      ? html`<i data-ic=doc></i><span>On <b data-no-tr>${job}</b></span>`
      : location && html`<i data-ic=location></i>${theirs(location)}`
  // Only 'available' and 'in_use' items get a direct button. One in maintenance or lost gets back
  // into the pool through the Service dialog behind the actions button.
  return card(
    item,
    [where || false, serviceLine(item), notes ? html`<i data-ic=edit></i>${theirs(notes)}` : false],
    html`${status === 'available' && html`<button type="button" class="mini" data-do="checkout"><i data-ic=upload></i>Check out</button>`}
      ${status === 'in_use' && html`<button type="button" class="mini" data-do="checkin"><i data-ic=download></i>Check in</button>`}
      ${actionsButton(item.name)}`,
  )
}

function offerMore(item: Item, people: Person[]): Promise<unknown> {
  // A retired item keeps Edit and History, but loses Service and Retire, so nothing offered here
  // puts it back into use.
  const isKept = item.status !== 'retired'
  return chooseAction(item.name, [
    isKept && { label: '🛠 Service', run: () => service(item, people) },
    { label: '✏️ Edit', run: () => addOrEdit(item) },
    { label: '🕘 History', run: () => showHistory(item, people) },
    isKept && { label: '🗑️ Retire', run: () => retire(item), danger: true, apart: true },
  ])
}

async function addOrEdit(item?: Item): Promise<boolean> {
  // The id is made when the dialog opens and not when it is saved, so each attempt from the same
  // dialog carries the same one. Made inside save, a repeat after a failure would look like
  // another item.
  const id = item?.id ?? uuid()
  return hasSent({
    title: item ? '✏️ Edit equipment' : '＋ Add equipment',
    okText: item ? 'Save' : 'Add',
    fields: [
      { name: 'name', label: 'Name', required: true, value: item?.name, placeholder: 'e.g. Rotary hammer, 18 V' },
      {
        name: 'category',
        label: 'Category',
        type: 'select',
        options: CATS,
        value: CATS.includes(item?.category ?? '') ? item!.category : CATS[0],
      },
      { name: 'identifier', label: 'Serial / asset tag', value: item?.identifier, placeholder: 'optional' },
      { name: 'location', label: 'Home location', value: item?.location, placeholder: 'Yard, Truck 3…' },
      { name: 'next_service', label: 'Next service due', type: 'date', value: item?.next_service },
      {
        name: 'purchase_cost',
        label: 'Purchase cost',
        type: 'number',
        value: item?.purchase_cost,
        placeholder: 'optional',
      },
      { name: 'notes', label: 'Notes', type: 'textarea', value: item?.notes },
      { name: 'photo', label: 'Photo', type: 'photo' },
    ],
    // Blank optional fields are stored as null. The cost is compared with '' first because
    // Number('') is 0, which would record an unknown cost as zero; a typed 0 stays 0. The photo is
    // stored before the record is written, since the record holds what storePhoto returns.
    async save({ photo, ...values }) {
      const fields = {
        name: values.name.trim(),
        category: values.category,
        identifier: values.identifier.trim() || null,
        location: values.location.trim() || null,
        next_service: values.next_service || null,
        purchase_cost: values.purchase_cost === '' ? null : Number(values.purchase_cost),
        notes: values.notes.trim() || null,
        // A new picture takes the place of the old one; none keeps it.
        ...(photo && { photo: await storePhoto(photo) }),
      }
      if (!item) return add(id, fields)
      // Asking for the id makes the update return the rows it touched. An update that matches no
      // row is no error to Supabase, so without this it could not be told from one that worked.
      const write = (changes: Partial<Item>) => supa.from('equipment').update(changes).eq('id', id).select('id')
      return saveChanges(item, fields, write)
    },
  })
}

async function add(id: string, fields: Pick<Item, 'name'> & Partial<Item>): Promise<string | null> {
  const employer = register.business
  // What follows the spread wins over a field of the same name, so a new item starts as
  // 'available' under the employer of the open register.
  const made = { ...fields, id, employer, status: 'available', created_by: window.__auditActor || null }
  // The third argument has the photo only as true or false: storePhoto runs again at each attempt,
  // so its result need not be the same twice. The id used from here on is the one in the answer,
  // not the one passed in.
  const { error, id: equipment_id } = await saveNew('equipment', made, { ...made, photo: Boolean(made.photo) })
  if (error) return `Couldn't add: ${explain(error.message)}`
  const by_uid = (await supa.auth.getSession()).data.session?.user.id
  // The log entry points to the item by id, so it comes second. Its result is not looked at: the
  // item counts as added even if the entry fails.
  await supa.from('equipment_log').insert({ employer, equipment_id, action: 'create', by_uid, note: fields.name })
  return null
}

async function checkOut(item: Item, { people }: Register): Promise<boolean> {
  return hasSent({
    title: `📤 Check out — ${item.name}`,
    note: "Record who's taking this and (optionally) which job.",
    okText: 'Check out',
    fields: [
      {
        name: 'worker',
        label: 'To crew member',
        type: 'select',
        required: true,
        options: [
          { value: '', label: '— Select crew —' },
          ...whoWorks(people).map((person) => ({ value: person.id, label: nameToChoose(person, 'Crew') })),
        ],
      },
      {
        name: 'job',
        label: 'For job',
        type: 'select',
        offer: (select) => offerJobs(select, register.business, { none: '— No job —' }),
      },
      { name: 'note', label: 'Note', placeholder: 'optional' },
    ],
    async save({ worker, job, note }) {
      // The item is the one from the list, so its old status goes with the request. If a colleague
      // has moved it since, the refusal comes back as an error and is shown as this dialog's
      // message.
      const error = await move(item, { action: 'checkout', status: 'in_use', worker, job, note })
      return error && `Couldn't check out: ${explain(error.message)}`
    },
  })
}

/** Nobody loses a tool by its service, unless it goes out of use. */
async function service(item: Item, people: Person[]): Promise<boolean> {
  const { assigned_to: worker, assigned_job: job } = item
  const isOut = item.status === 'in_use'
  // The status offered first is 'available' for anything not in maintenance, including an item
  // that is out. The note tells the user that such an item stays with its holder or on its job.
  return hasSent({
    title: `🛠 Service — ${item.name}`,
    note: isOut ? `Once it is back in use it stays ${worker ? `with ${holderOf(item, people)}` : 'on its job'}.` : '',
    okText: 'Save',
    fields: [
      {
        name: 'status',
        label: 'Status',
        type: 'select',
        value: item.status === 'maintenance' ? 'maintenance' : 'available',
        options: [
          { value: 'available', label: 'Available (serviced / back in use)' },
          { value: 'maintenance', label: 'In maintenance (out of service)' },
        ],
      },
      { name: 'next_service', label: 'Next service due', type: 'date', value: item.next_service },
      { name: 'note', label: 'What was done / needed', placeholder: 'optional' },
    ],
    async save({ status, next_service, note }) {
      // For an item that is out, 'available' means back to where it was: with worker W and job J
      // it sends 'in_use', W and J. Sending 'available' as it stands would put it into the free
      // pool. Choosing 'maintenance' sends the status alone.
      const to = isOut && status === 'available' ? { status: 'in_use', worker, job } : { status }
      // A colleague may have set another day since the list was read.
      const nextService = next_service === (item.next_service ?? '') ? undefined : next_service
      // A date left as it was becomes undefined and is left out of the call, while a cleared one
      // is sent as '', so the two can be told apart.
      const error = await move(item, { action: 'service', ...to, nextService, note })
      return error && `Couldn't save: ${explain(error.message)}`
    },
  })
}

async function retire(item: Item): Promise<boolean> {
  const title = `Retire "${item.name}"? It stays in your records (and history) but leaves the active pool.`
  // Declining answers false and sends nothing. After a yes the answer is true even when the change
  // was refused, because moved reports the failure itself.
  if (!(await openDialog({ title, okText: 'Continue', danger: true }))) return false
  return moved(item, { action: 'status', status: 'retired', note: 'retired' }, "Couldn't retire")
}

publish({ initEquip })
