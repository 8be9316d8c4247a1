/*
 * Shows a lead's change requests by job and sends new ones from a form. Opening the form gives the
 * coming request its id; submitting checks the two required fields, copies the form, stores the
 * photos and then saves the record with what the storing of the photos answered. The form can be
 * opened for another request while one is on its way, so after the wait the copied id is compared
 * with the current one before the form is changed or closed.
 */
import { busy, isBusy } from '../../core/busy'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { firstOf } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import type { FormPage } from '../../core/lists/form-page'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { crew } from '../context'
import { photosLeft, storePhotos } from '../files'
import { leadView, load, offerLedJobs } from './board'
import type { ChangeRequest } from './reading'
import { drawByJob, mountSiteForm, photosOf, resetSiteForm, tell } from './site-form'

const LONGEST_TITLE = 80
/**
 * Pill class and wording by status. A status that isn't listed is shown by its raw name and
 * without a class.
 */
const STATES: Record<string, [pill: string, text: string]> = {
  pending_field: ['unpaid', 'pending pricing'],
  pending_client: ['sent', 'awaiting client sign-off'],
  approved: ['paid', 'APPROVED — safe to proceed'],
  rejected: ['overdue', 'rejected'],
}

let page: FormPage
/** The id that the request in the form will have. */
let id = ''

/** Extra work that was asked for on site, on its way to a price and a signature. */
leadView({
  id: 'view-changes',
  unread: 'Your change requests could not be loaded.',
  wire() {
    page = mountSiteForm('cr', 'changes-list', 'New change request', openChangeRequest, submit)
  },
  draw({ changes }) {
    offerLedJobs('cr-project-sel')
    drawByJob('changes-list', 2, 'New change request', 'No change requests yet.', ({ id }) =>
      changes.filter(({ job_id }) => job_id === id).map(row),
    )
  },
  respond: {
    // The control can name a job, which is then handed to the form. The form is reset first and
    // shown afterwards.
    new: (_id, _data, control) => {
      openChangeRequest(control.dataset.job)
      page.open()
    },
  },
})

function row({ job_id, title, status, work_stalled }: ChangeRequest): Markup {
  // An own-property check, so that a status such as "constructor" doesn't find something inherited
  // from Object.
  const [pill, text] = Object.hasOwn(STATES, status) ? STATES[status]! : ['', status]
  // Approval ends the stall in what is shown, though the record still has it. A rejected request
  // keeps the mark.
  const stalled = work_stalled && status !== 'approved'
  return html`<tr data-of="${job_id}"><td class="ac-title"><div>${theirs(title)}${stalled && html` <span class="pill overdue">stalled</span>`}</div></td>
    <td class="ac-lead"><div><span class="pill ${pill}">${text}</span></div></td></tr>`
}

function openChangeRequest(job?: string): void {
  id = uuid()
  // A request that went out leaves the button disabled, and without this line the next one
  // couldn't be sent.
  $<HTMLButtonElement>('cr-send')!.disabled = false
  resetSiteForm('cr', job)
  say('cr-msg')
}

async function submit(): Promise<void> {
  const button = $('cr-send')!
  if (isBusy(button)) return
  const typed = (name: string) => $<HTMLInputElement>(`cr-${name}`)!.value.trim()
  const refuse = (text: string, field: string) => {
    say('cr-msg', text, 'err')
    $(`cr-${field}`)!.focus()
  }
  if (!typed('by')) {
    return refuse(
      "Who requested it? Enter the client / GC superintendent's name — it's required to bill this back.",
      'by',
    )
  }
  if (!typed('scope')) return refuse('Describe the extra work first.', 'scope')
  // Photos take their time, and the form may be for another request by then.
  const request = {
    id,
    employer: crew.profile.employer!,
    job_id: typed('project-sel'),
    created_by: crew.user.id,
    status: 'pending_field',
    title: firstOf(typed('scope'), LONGEST_TITLE),
    description: typed('scope'),
    requested_by: typed('by'),
    est_hours: Number(typed('hours')) || null,
    est_materials: typed('materials') || null,
    work_stalled: typed('stalled') === 'stalled',
  }
  const files = photosOf('cr')
  say('cr-msg')
  // The photos go first because the record lists them. Those that fail don't hold the request
  // back; they are told of in `left`.
  const store = async () => {
    const photos = await storePhotos(files, request.job_id, 'cr')
    const { error } = await saveNew('change_orders', { ...request, photos: photos.length ? photos : null })
    return { error, left: photosLeft(files, photos) }
  }
  const { error, left } = (await busy(button, store, 'Submitting…'))!
  // The button stays usable after a failure, and another try from the same opening carries the
  // same id.
  if (error) return void tell('cr', page, request.id === id, `Couldn't submit: ${explain(error.message)}`, 'err')
  // It is sent, also while the form still tells of photos that stayed behind.
  if (request.id === id) $<HTMLButtonElement>('cr-send')!.disabled = true
  void load()
  const sent = "Sent to the office for pricing & client sign-off ✓ You'll see it turn green here once approved."
  if (!tell('cr', page, request.id === id, sent + left, left ? 'warn' : 'ok')) return
  // Five seconds leave time to read about photos that stayed behind; otherwise 1.1 seconds do. A
  // form opened anew in between has another id and stays open.
  setTimeout(() => request.id === id && page.close(), left ? 5000 : 1100)
}
