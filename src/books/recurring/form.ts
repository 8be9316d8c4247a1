import { whenWritten } from '../../business/customers/customers'
import { customerIn } from '../../business/customers/whom'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { changesTo, isSame } from '../../core/changes'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { whyUnsaved } from '../../core/failure'
import { fmtDate, today10 } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { writeResilient } from '../../core/tolerant-write'
import type { View } from '../../core/view'
import { mountSaleFields } from '../sale-fields'
import { taxesOf, treatmentOf } from '../treatment'
import { DIVISIONS, divisionName } from './divisions'
import { dayOfMonth, lineFor, type Template, taxesIn } from './template'

const MESSAGE = 'rec-msg'

let templates: View<Template[]>
/** The template that the form is about. One that isn't stored yet has its id all the same. */
let subject: { id: string; stored?: Template } = { id: uuid() }

const form = () => $<HTMLFormElement>('rec-form')!

export function wireForm(view: View<Template[]>): void {
  templates = view
  const fields = { customer: 'rec-customer', item: 'rec-subject', amount: 'rec-amount', treatment: 'rec-taxclass' }
  const written = (name: string) => whenWritten(subject.stored, name)
  mountSaleFields({ ...fields, written }, () => view.business)
  const divisions = [...DIVISIONS].map(([value, label]) => html`<option value="${value}">${label}</option>`)
  draw($('rec-category'), html`<option value="">— No division —</option>${divisions}`)
  form().addEventListener('submit', (event) => {
    event.preventDefault()
    busy($('rec-submit'), () => save().catch((error) => say(MESSAGE, whyUnsaved('recurring invoice', error), 'err')))
  })
  $('rec-list')!
    .closest('.panel')!
    .addEventListener('click', ({ target }) => {
      if (!(target as Element).closest('.cat-add')) return
      // An edit that was given up must not turn the next new template into a change of the old one.
      if (subject.stored) begin()
      // The last one may be stored, though its answer got lost: this one must not take its place.
      else subject = { id: uuid() }
      say(MESSAGE)
      $('rec-customer')!.focus({ preventScroll: true })
    })
}

export function editTemplate(template: Template): void {
  begin({ id: template.id, stored: template })
  put('rec-customer', template.customer_name)
  $('rec-customer')!.dataset.custId = template.customer_id ?? ''
  put('rec-subject', template.subject)
  put('rec-amount', String(template.amount ?? ''))
  const { gst, pst } = taxesIn(template)
  put('rec-taxclass', treatmentOf(gst, pst))
  put('rec-freq', template.frequency || 'monthly', template.frequency ?? '')
  put('rec-next', template.next_run)
  put('rec-category', template.category, divisionName(template.category))
  say(MESSAGE, 'Editing — change anything and click Update.')
  window.__recReveal?.openForm?.()
  $('rec-title')!.focus({ preventScroll: true })
}

/** A template that was deleted can't be changed any more. */
export function forgetTemplate(id: string): void {
  if (subject.id === id) begin()
}

function begin(next: typeof subject = { id: uuid() }): void {
  subject = next
  form().reset()
  form().toggleAttribute('data-record', Boolean(next.stored))
  $('rec-customer')!.dataset.custId = ''
  $('rec-title')!.textContent = next.stored ? 'Edit recurring invoice' : 'New recurring invoice'
  $('rec-submit')!.textContent = next.stored ? 'Update recurring invoice' : 'Save recurring invoice'
}

async function save(): Promise<void> {
  say(MESSAGE, 'Saving…')
  const about = subject
  const typed = templateInForm(about.stored)
  // Its invoices name the customer's record, which is made here while somebody sees to it.
  const isOut = Boolean(about.stored?.last_created)
  const customer_id = await customerIn($('rec-customer')!, templates.business, about.stored, isOut)
  if (customer_id === undefined) return say(MESSAGE)
  const entered = { ...typed, customer_id }
  const fault = about.stored ? await change(about.stored, entered) : await add(about.id, entered)
  if (fault) return say(MESSAGE, fault, 'err')
  // Whoever has begun the next one keeps it, unless the form still says what was saved.
  if (subject === about || (!subject.stored && isSame(templateInForm(), typed))) {
    begin()
    say(MESSAGE)
    window.__recReveal?.collapseForm?.()
    toast(about.stored ? 'Recurring invoice updated ✓' : 'Recurring invoice saved ✓')
  }
  await templates.load()
}

function templateInForm(stored?: Template) {
  const amount = Number(textIn('rec-amount')) || 0
  const text = textIn('rec-subject').trim() || null
  const frequency = textIn('rec-freq')
  const next_run = textIn('rec-next') || today10()
  const isSame = stored?.next_run === next_run && stored.frequency === frequency
  return {
    customer_name: textIn('rec-customer').trim() || null,
    category: textIn('rec-category') || null,
    subject: text,
    amount,
    frequency,
    next_run,
    run_day: isSame ? stored.run_day : dayOfMonth(next_run),
    ...chargeInForm(text, amount, stored),
  }
}

/**
 * The taxes, and the line that keeps them. It says nothing else that the template doesn't, so that a colleague's taxes stay where
 * only the subject was changed. Several lines stay until their amount is another one.
 */
function chargeInForm(text: string | null, amount: number, stored?: Template) {
  const { gst, pst } = taxesOf(textIn('rec-taxclass'))
  const before = stored && taxesIn(stored)
  const isOneLine = (stored?.line_items?.length ?? 0) < 2
  if (before?.gst === gst && before.pst === pst && (isOneLine || amount === Number(stored?.amount))) return
  const rates = salesTax(settingsOf(templates.business))
  return {
    gst_pct: gst ? rates.gst : 0,
    pst_pct: pst ? rates.pst : 0,
    line_items: [lineFor(text, amount, gst, pst)],
  }
}

async function add(id: string, entered: Partial<Template>): Promise<string | undefined> {
  const { error } = await saveNew('recurring_invoices', { ...entered, id, owner: templates.business, active: true })
  return error ? whyUnsaved('recurring invoice', error) : undefined
}

/** A run may have moved the next date on since the form was opened, so that only what was changed is sent. */
async function change(stored: Template, entered: Partial<Template>): Promise<string | undefined> {
  const changes = changesTo(stored, entered)
  if (Object.keys(changes).length === 0) return
  if (changes.next_run) {
    const { data, error } = await supa.from('recurring_invoices').select('next_run').eq('id', stored.id).maybeSingle()
    if (error) return whyUnsaved('recurring invoice', error)
    if (data && ![stored.next_run, changes.next_run].includes(data.next_run)) {
      // Whoever presses it again knows that.
      stored.next_run = data.next_run
      return `Meanwhile this period was billed, or got another date: the next one is ${fmtDate(data.next_run)}. If yours holds, press the button again.`
    }
  }
  const written = await writeResilient('recurring_invoices', changes, { id: stored.id, attempts: 5 })
  if (written.error) return whyUnsaved('recurring invoice', written.error)
  if (!written.id) return 'Nothing was saved: it has been deleted, or you may not change it.'
}
