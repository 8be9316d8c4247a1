import { whenWritten } from '../../business/customers/customers'
import { nextInvoiceNumber } from '../../business/document-number'
import { termsOf } from '../../business/due-date'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { today10 } from '../../core/format'
import { draw, html, safe } from '../../core/html'
import { hasGoodNumbers } from '../../core/number-fields'
import { $ } from '../../core/page'
import { keepUpToDate } from '../../core/up-to-date'
import { lazyView } from '../../core/views'
import { forgetEmail, offerEmail, put, textIn } from '../fields'
import { readCatalogue, readWording } from '../form/catalogue'
import { followName } from '../form/customer'
import { lineRows } from '../form/lines'
import { isSaving, readCounter } from '../form/store'
import { mountCustomerPicker } from '../pickers/customers'
import { answerFiles, showFiles } from './builder/attachments'
import { clearDraft, keepDraft, offerDraft, stashDraft } from './builder/autosave'
import { draftOf } from './builder/draft'
import {
  chooseTerms,
  fillForm,
  followTerms,
  itemTable,
  learnCustomer,
  offerTerms,
  offerUsual,
  readForm,
  takeUsual,
} from './builder/fields'
import { fillJobs, followLines, tellJob } from './builder/jobs'
import { answerLines, beginLine, followCatalogue } from './builder/lines'
import { clearFault, say } from './builder/messages'
import { offerSalespeople } from './builder/salespeople'
import { saveForm } from './builder/save'
import { recalc } from './builder/totals'
import { begin, writing } from './builder/writing'
import type { WholeInvoice } from './invoice'
import type { InvoiceForm } from './pane'

export interface InvoiceBuilderOptions {
  /** Id of the element that holds the form's markup. */
  mount: string
  /** Lets the operator choose the business. */
  isAdmin?: boolean
  ownerId?: string
  /** The operator's choice of businesses, as options whose texts are escaped. */
  clientOptionsHTML?: string
  onSaved?: () => unknown
}

const started = new WeakSet<Element>()

/** Brings the page's invoice form to life: for a new invoice, and for a stored one through `_loadInvoice`. */
export function invoiceBuilder({ mount, isAdmin, ownerId, clientOptionsHTML, onSaved }: InvoiceBuilderOptions): void {
  const form = $<InvoiceForm>(mount)
  if (!form?.querySelector('#ib-items') || started.has(form)) return
  started.add(form)
  writing.business = () => (isAdmin ? textIn('ib-client') : (ownerId ?? ''))
  if (isAdmin) offerBusinesses(clientOptionsHTML ?? '')
  answerForm(form)
  Object.assign(form, { _loadInvoice: loadInvoice, _resetNew: resetNew, _applyInvDefaults: refreshDefaults })
  const save = async () => {
    form._newId = null
    if (!hasGoodNumbers(form)) return
    const saved = await saveForm()
    if (!saved) return
    if (saved.isNew) clearDraft()
    resetNew()
    // The next invoice may be begun before its number is known.
    if (saved.isNew)
      void readCounter(writing.business(), 'next_invoice_no').then(() => writing.invoice || showNextNumber())
    say(saved.isNew ? 'Invoice saved ✓' : 'Invoice updated ✓', 'ok')
    form._newId = saved.isNew ? saved.id : null
    onSaved?.()
  }
  $('ib-save')!.addEventListener('click', ({ detail }) => {
    // Whoever double-clicks hasn't read yet what the first click was answered.
    if (detail < 2) busy($('ib-save'), save)
  })
  resetNew()
  keepUpToDate({ place: () => form, again: refreshDefaults })
  // Nobody waits for the catalogue before the form is on the screen.
  lazyView(mount, readSuggestions)
}

function offerBusinesses(options: string): void {
  draw($('ib-client'), safe(options))
  $('ib-account')!.hidden = false
  $('ib-client')!.addEventListener('change', () => {
    keepDraft()
    begin(null)
    forgetRecords()
    readSuggestions()
    applyDefaults()
    offerDraft()
  })
}

/** What was picked belongs to the business before. The customer's name stays and is linked again when it is saved. */
function forgetRecords(): void {
  forgetEmail('ib-custemail')
  $('ib-customer')!.dataset.custId = ''
  put('ib-job', '')
  put('ib-salesperson', '')
  for (const row of lineRows(itemTable())) row.dataset.cost = ''
}

async function readSuggestions(): Promise<void> {
  const business = writing.business()
  const follow = () => {
    followCatalogue(itemTable())
    recalc()
  }
  const known = [readCatalogue(business), readWording(business)].map((reading) => reading.then(follow))
  await Promise.allSettled([...known, offerSalespeople(business), fillJobs()])
}

function answerForm(form: HTMLElement): void {
  const follow = ({ target }: Event) => {
    const field = target as HTMLElement
    if (field.id === 'ib-client') return
    stashDraft()
    if (field.closest('.totals, #ib-items')) recalc()
  }
  form.addEventListener('input', follow)
  form.addEventListener('change', follow)
  window.addEventListener('pagehide', keepDraft)
  itemTable().addEventListener('input', ({ target }) => {
    if ((target as Element).matches('.ib-d')) writing.newItemsTold = false
    if (target === itemTable()) followLines()
  })
  answerLines(itemTable())
  answerFiles()
  $('ib-add')!.addEventListener('click', () => beginLine(itemTable()))
  $('ib-date')!.addEventListener('change', followTerms)
  $('ib-terms')!.addEventListener('change', chooseTerms)
  $('ib-job')!.addEventListener('change', tellJob)
  $('ib-customer')!.addEventListener('input', () => {
    followName('ib', writing.invoice)
    offerTerms()
  })
  const picker = mountCustomerPicker($<HTMLInputElement>('ib-customer'), {
    owner: writing.business,
    written: (name) => whenWritten(writing.invoice, name),
    onSelect(customer) {
      offerEmail('ib-custemail', customer.email)
      followExemption(customer)
      offerTerms(customer)
      stashDraft()
      fillJobs()
    },
  })
  writing.recognise = picker!.recognise
}

/** Turns the form to a stored invoice. */
function loadInvoice(invoice: WholeInvoice): void {
  if (isSaving('invoices', writing.saving)) return
  keepDraft()
  begin(invoice)
  clearFault()
  $('ib-draftbar')!.hidden = true
  fillForm(draftOf(invoice, salesTax(settingsOf(writing.business()))))
  void learnCustomer()
  showFiles(invoice.attachments ?? [])
  put('ib-worktype', invoice.trade_service_id, invoice.category_line ?? undefined)
  recalc()
  fillJobs()
  entitle(`Edit invoice ${invoice.number ?? ''}`, 'Update invoice')
  say(`Editing ${invoice.number || 'invoice'} — change anything and click Update.`)
}

/** Turns the form to a new invoice of today. Whoever sold the one before has often sold this one, too. */
function resetNew(): void {
  if (isSaving('invoices', writing.saving)) return
  keepDraft()
  const { salesperson, discType } = readForm()
  const before = writing.invoice ? {} : { salesperson, discType }
  if (writing.invoice) put('ib-worktype', '')
  begin(null)
  clearFault()
  entitle('New invoice', 'Save invoice')
  say('')
  fillForm({ date: today10(), ...before })
  showFiles([])
  tellJob()
  applyDefaults()
  offerDraft()
}

function entitle(title: string, button: string): void {
  $('ib-title')!.textContent = title
  $('ib-save')!.textContent = button
}

/** Number, texts and rates as the business begins an invoice, so that nothing is left of another customer's. */
function applyDefaults(): void {
  showNextNumber()
  draw($('ib-terms-list'), html`${termsOf(writing.business()).map(({ label }) => html`<option>${label}</option>`)}`)
  takeUsual()
  recalc()
}

/** Who is exempt is charged no tax, and whoever takes their place in the form is again. */
function followExemption(customer: { tax_exempt?: boolean | null }): void {
  const exempt = customer.tax_exempt === true
  if (exempt === writing.exempt) return
  writing.exempt = exempt
  takeUsual(['gstRate', 'pstRate'])
  recalc()
}

/** The settings may have changed, and the next number may be taken. What was typed stays. */
function refreshDefaults(): void {
  if (writing.invoice || writing.saving) return
  showNextNumber()
  offerUsual()
  recalc()
}

function showNextNumber(): void {
  const business = writing.business()
  const next = business && nextInvoiceNumber(settingsOf(business))
  // One that was typed by hand stays.
  if (['', writing.nextNumber].includes(textIn('ib-number'))) put('ib-number', next)
  writing.nextNumber = next
}
