import { whenWritten } from '../../business/customers/customers'
import { nextEstimateNumber } from '../../business/document-number'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { today10 } from '../../core/format'
import { draw, safe } from '../../core/html'
import { hasGoodNumbers } from '../../core/number-fields'
import { $ } from '../../core/page'
import { keepUpToDate } from '../../core/up-to-date'
import { lazyView } from '../../core/views'
import { forgetEmail, offerEmail, put, textIn } from '../fields'
import { readCatalogue } from '../form/catalogue'
import { followName } from '../form/customer'
import { offerJobsOf } from '../form/jobs'
import { isSaving } from '../form/store'
import { mountCustomerPicker } from '../pickers/customers'
import { clearDraft, keepDraft, offerDraft, stashDraft } from './builder/autosave'
import { draftOf } from './builder/draft'
import { fillForm } from './builder/fields'
import { clearFault, say } from './builder/messages'
import { answerOptions, applyCatalogue, changeBusiness, followRates } from './builder/options'
import { answerPhotos, fillPhotos, readPhotos } from './builder/photos'
import { saveForm } from './builder/save'
import { begin, writing } from './builder/writing'
import type { WholeEstimate } from './estimate'

export interface EstimateBuilderOptions {
  /** Id of the element that holds the form's markup. */
  mount: string
  /** Lets the operator choose the business. */
  isAdmin?: boolean
  ownerId?: string
  /** The operator's choice of businesses, as options whose texts are escaped. */
  clientOptionsHTML?: string
  /** Hears what there is to say of the estimate that was saved. */
  onSaved?: (message: string) => unknown
}

/** The element that the estimate form is mounted on, with what the form offers the pages around it. */
export interface EstimateForm extends HTMLElement {
  _loadEstimate?: (estimate: WholeEstimate) => void
  _resetNew?: () => void
}

const started = new WeakSet<Element>()
const TYPED_FIRST = ['eb-customer', 'eb-custemail', 'eb-valid', 'eb-deposit', 'eb-subject']

/** Brings the page's estimate form to life: for a new estimate, and for a stored one through `_loadEstimate`. */
export function estimateBuilder(options: EstimateBuilderOptions): void {
  const { mount, isAdmin, ownerId, clientOptionsHTML, onSaved } = options
  const form = $<EstimateForm>(mount)
  if (!form?.querySelector('#eb-options') || started.has(form)) return
  started.add(form)
  writing.business = () => (isAdmin ? textIn('eb-client') : (ownerId ?? ''))
  if (isAdmin) offerBusinesses(clientOptionsHTML ?? '')
  answerForm(form)
  Object.assign(form, { _loadEstimate: loadEstimate, _resetNew: resetNew })
  const save = async () => {
    if (!hasGoodNumbers(form)) return
    const saved = await saveForm()
    if (!saved) return
    if (saved.isNew) clearDraft()
    resetNew()
    const message = saved.isNew ? 'Estimate saved ✓ — share the link from the list below.' : 'Estimate updated ✓'
    say(message, 'ok')
    onSaved?.(message)
  }
  $('eb-save')!.addEventListener('click', ({ detail }) => {
    // Whoever double-clicks hasn't read yet what the first click was answered.
    if (detail < 2) busy($('eb-save'), save)
  })
  // The form can be seen before this code has come: what was typed by then stays.
  const typed = TYPED_FIRST.map((id) => [id, textIn(id)] as const)
  resetNew()
  for (const [id, text] of typed) if (text) put(id, text)
  keepUpToDate({ place: () => form, again: addUp })
  // Nobody waits for the catalogue before the form is on the screen.
  lazyView(mount, readSuggestions)
}

function offerBusinesses(options: string): void {
  draw($('eb-client'), safe(options))
  $('eb-account')!.hidden = false
  $('eb-client')!.addEventListener('change', () => {
    keepDraft()
    begin(null)
    entitle('New estimate', 'Save estimate')
    // What was picked belongs to the business before. The customer's name stays and is linked again when it is saved.
    $('eb-customer')!.dataset.custId = ''
    forgetEmail('eb-custemail')
    put('eb-job', '')
    fillPhotos(readPhotos().filter((photo) => photo.startsWith('data:')))
    changeBusiness()
    readSuggestions()
    applyDefaults()
    offerDraft()
  })
}

async function readSuggestions(): Promise<void> {
  await Promise.allSettled([readCatalogue(writing.business()).then(applyCatalogue).then(addUp), fillJobs()])
}

/** What a new estimate comes to by now. One that is being saved says by itself when that has changed. */
const addUp = () => writing.estimate || writing.saving || followRates()

const fillJobs = () => offerJobsOf('eb', writing.business())

function answerForm(form: HTMLElement): void {
  const follow = ({ target }: Event) => {
    if ((target as HTMLElement).id !== 'eb-client') stashDraft()
  }
  form.addEventListener('input', follow)
  form.addEventListener('change', follow)
  window.addEventListener('pagehide', keepDraft)
  answerOptions()
  answerPhotos()
  $('eb-customer')!.addEventListener('input', () => followName('eb', writing.estimate))
  const picker = mountCustomerPicker($<HTMLInputElement>('eb-customer'), {
    owner: writing.business,
    written: (name) => whenWritten(writing.estimate, name),
    onSelect(customer) {
      offerEmail('eb-custemail', customer.email)
      writing.customer = customer
      followRates()
      stashDraft()
      fillJobs()
    },
  })
  writing.recognise = picker!.recognise
}

/** Turns the form to a stored estimate. */
function loadEstimate(estimate: WholeEstimate): void {
  if (isSaving('estimates', writing.saving)) return
  keepDraft()
  put('eb-client', estimate.owner)
  begin(estimate)
  clearFault()
  $('eb-draftbar')!.hidden = true
  fillForm(draftOf(estimate, salesTax(settingsOf(estimate.owner))))
  put('eb-worktype', estimate.trade_service_id, estimate.category_line ?? undefined)
  readSuggestions()
  entitle(`Edit estimate ${estimate.number ?? ''}`, 'Update estimate')
  say(`Editing ${estimate.number || 'estimate'} — change anything and click Update.`)
}

/** Turns the form to a new estimate of today. */
function resetNew(): void {
  if (isSaving('estimates', writing.saving)) return
  keepDraft()
  if (writing.estimate) put('eb-worktype', '')
  begin(null)
  clearFault()
  entitle('New estimate', 'Save estimate')
  say('')
  fillForm({ date: today10() })
  applyDefaults()
  offerDraft()
}

function entitle(title: string, button: string): void {
  $('eb-title')!.textContent = title
  $('eb-save')!.textContent = button
}

/** Number and texts as the business begins an estimate, so that nothing is left of another customer's. */
function applyDefaults(): void {
  const business = writing.business()
  const settings = settingsOf(business)
  put('eb-number', business && nextEstimateNumber(settings))
  const texts = { 'eb-notes': settings.default_notes, 'eb-tc': settings.default_tc }
  for (const [id, text] of Object.entries(texts)) put(id, text ?? $<HTMLInputElement>(id)!.defaultValue)
}
