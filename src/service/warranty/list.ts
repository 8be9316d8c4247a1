/*
 * Runs the office's page of warranties and callbacks. One read fetches what both tabs need; its
 * result feeds the figures, the counts and both lists, and comes back as data to the handlers
 * under respond. Those are named like the data-do of the buttons and get the id of the card.
 * Warranties are taken from what was read, while a callback is fetched afresh before it is edited,
 * resolved, billed or deleted.
 */
import { jobNamesOf } from '../../business/jobs/names'
import { readPeople } from '../../business/people/people'
import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { chooseAction } from '../../core/sheet'
import { type View, view } from '../../core/view'
import { showTab, wireChips } from '../choices'
import { billCallback } from './billing'
import { type Callback, isOpen, overdueDays } from './callback'
import { type Around, cbDelete, cbForm, cbResolve, drawCallbacks, readCallbacks } from './callbacks'
import { warrCert, warrCertEmail } from './certificate'
import { drawWarranties, readWarranties, warrDelete, warrForm } from './warranties'
import { type Warranty, warrState } from './warranty'

declare module '../../core/namespace' {
  interface Namespace {
    initWarranty?: typeof initWarranty
  }
}

declare global {
  interface Window {
    __reloadWarranty?: () => Promise<void>
  }
}

/**
 * Extends Around so that the result of one read can go to drawCallbacks and cbForm as it is.
 */
interface Promises extends Around {
  callbacks: Callback[]
}

/** What a business promised its customers, and what they came back with. */
const promises: View<Promises> = view<Promises>({
  id: 'view-warranty',
  unread: 'Your warranties and callbacks could not be loaded.',
  async read(business) {
    const [people, warranties, callbacks] = await Promise.all([
      readPeople(business),
      readWarranties(business),
      readCallbacks(business),
    ])
    // Has to wait for the reads above: the jobs to name are those that the warranties and
    // callbacks point to.
    const jobs = await jobNamesOf([...warranties, ...callbacks].map(({ job_id }) => job_id))
    return { people, jobs, warranties, callbacks }
  },
  draw(data) {
    const { warranties, callbacks } = data
    drawFigures(warranties, callbacks)
    $('warr-count')!.textContent = `(${warranties.length})`
    $('cb-count')!.textContent = `(${callbacks.length})`
    drawWarranties(warranties, data.jobs)
    drawCallbacks(callbacks, data)
  },
  wire() {
    $('warr-tabs')!.addEventListener('click', showTab)
    $('warr-find')!.addEventListener('input', promises.redraw)
    // The chosen chip is looked up while drawing, so another choice needs no new read, just a
    // redraw.
    wireChips('cb-chips', promises.redraw)
  },
  respond: {
    add: () => warrForm(promises.business),
    // The id comes from a card drawn from the same data, which is why named can promise to find
    // its warranty.
    claim: (id, data) => cbForm(promises.business, data, { claimed: named(id, data.warranties) }),
    log: (_id, data) => cbForm(promises.business, data),
    resolve: asStored(cbResolve),
    bill: asStored(billCallback),
    actions: (id, { warranties }) => offerMore(named(id, warranties)),
    'callback-actions': offerMoreOf,
  },
})

/**
 * Coming back to the page keeps the business it was opened for; __effTenant counts as long as
 * there is none.
 */
const initWarranty = () => promises.open(promises.business || window.__effTenant || '')
window.__reloadWarranty = promises.load
const named = (id: string, warranties: Warranty[]) => warranties.find((warranty) => warranty.id === id)!

function offerMore(warranty: Warranty): Promise<unknown> {
  return chooseAction(warranty.item || 'Warranty', [
    { label: '🖨️ Certificate', run: () => warrCert(warranty) },
    { label: '📧 Email', run: () => warrCertEmail(warranty) },
    { label: '✏️ Edit', run: () => warrForm(promises.business, warranty) },
    { label: '🗑️ Delete', run: () => warrDelete(warranty), danger: true, apart: true },
  ])
}

function offerMoreOf(id: string, data: Promises): Promise<unknown> {
  // The menu takes its title from the list, but the callback is fetched when Edit is chosen, not
  // when the menu opens, so time spent in the menu doesn't make it stale.
  const edit = asStored((callback) => cbForm(promises.business, data, { callback }))
  return chooseAction(data.callbacks.find((callback) => callback.id === id)?.title || 'Callback', [
    { label: '✏️ Edit', run: () => edit(id, data) },
    { label: '🗑️ Delete', run: () => asStored(cbDelete)(id, data), danger: true, apart: true },
  ])
}

/** The crew works on callbacks, too: what is done with one begins from how it stands now. */
function asStored(act: (callback: Callback, data: Promises) => Promise<boolean>) {
  return async (id: string, data: Promises) => {
    // maybeSingle gives null without an error when the row is gone. That returns true, like a
    // change that was sent, and act doesn't run. A failed read is thrown, so it isn't mistaken for
    // a deleted callback.
    const { data: callback, error } = await supa.from('callbacks').select('*').eq('id', id).maybeSingle()
    if (error) throw error
    return callback ? act(callback, data) : true
  }
}

function drawFigures(warranties: Warranty[], callbacks: Callback[]): void {
  // Expiring warranties still hold, so they count among the active ones as well: 3 active and 2
  // expiring show as 5 and 2. The counts come from the full lists, whatever chip is chosen.
  const states = warranties.map((warranty) => warrState(warranty))
  const expiring = states.filter((state) => state === 'expiring').length
  const active = expiring + states.filter((state) => state === 'active').length
  const open = callbacks.filter(isOpen).length
  const overdue = callbacks.filter((callback) => overdueDays(callback)).length
  draw(
    $('warr-figures'),
    html`<div class="tile ${active > 0 && 'good'}"><span>Active warranties</span><b>${active}</b></div>
      <div class="tile ${expiring > 0 && 'warn'}"><span>Expiring ≤60d</span><b>${expiring}</b></div>
      <div class="tile ${open > 0 && 'warn'}"><span>Open callbacks</span><b>${open}</b></div>
      <div class="tile ${overdue > 0 && 'late'}"><span>Overdue &gt;14d</span><b>${overdue}</b></div>`,
  )
}

publish({ initWarranty })
