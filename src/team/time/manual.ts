import { instantOf } from '../../business/calendar'
import { fmtHrs, hrs } from '../../business/hours'
import { eachOnce, nameToChoose, readPeople } from '../../business/people/people'
import { settingsOf } from '../../business/settings'
import { busy, isBusy } from '../../core/busy'
import { offerAnew } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'

let business = ''
/** Of the shift that the form is about. */
let id = uuid()

/** The form that adds a shift nobody clocked. For office people who see no money it is all there is to the view. */
export async function initManualTime(user: { id: string }): Promise<void> {
  business = user.id
  const form = $<HTMLFormElement>('mt-form')
  if (!form) return
  form.addEventListener('submit', addEntry)
  if (WF.perm?.canMoney === false) {
    for (const part of form.closest('.view')?.querySelectorAll<HTMLElement>('.cards, .panel') ?? []) {
      part.hidden = !part.contains(form)
    }
  } else {
    const page = formPage({
      formId: form,
      label: '+ Log time manually',
      backLabel: 'Back to list',
      btnClass: 'cat-add',
      btnStyle: '',
    })
    page?.addBtn.addEventListener('click', () => {
      // The last shift may be stored, though its answer got lost: this one must not take its place.
      id = uuid()
      // Whoever joined since the page was opened is there to be chosen.
      void offerWorkers()
    })
    if (page) $('te-range')?.append(page.addBtn)
  }
  await offerWorkers()
}

async function offerWorkers(): Promise<void> {
  const select = $<HTMLSelectElement>('mt-worker')
  if (!select) return
  say('mt-msg')
  const everybody = await readPeople(business).catch(() => null)
  if (!everybody) {
    say('mt-msg', 'Your crew could not be loaded. Check your connection, then open this form again.', 'err')
  }
  // Also who has left: their last hours may come in late.
  const crew = eachOnce(everybody ?? []).filter(({ role }) => role === 'worker')
  offerAnew(
    select,
    crew.length
      ? html`${crew.map((person) => html`<option value="${person.id}">${nameToChoose(person, 'Worker')}</option>`)}`
      : html`<option value="">No workers yet</option>`,
  )
}

const typed = () =>
  ['worker', 'date', 'start', 'end', 'note'].map((name) => $<HTMLInputElement>(`mt-${name}`)!.value) as [
    string,
    string,
    string,
    string,
    string,
  ]

async function addEntry(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const form = event.target as HTMLFormElement
  const button = form.querySelector<HTMLElement>('.btn')!
  if (isBusy(button)) return
  const entered = typed()
  const [worker, date, start, end, note] = entered
  if (!worker) return say('mt-msg', 'Add a worker to your team first.', 'err')
  if (!date || !start || !end) return say('mt-msg', 'Date, start and end are required.', 'err')
  const place = settingsOf(business)
  const [from, to] = [instantOf(`${date}T${start}`, place), instantOf(`${date}T${end}`, place)]
  if (!(to > from)) return say('mt-msg', 'End time must be after start time.', 'err')

  say('mt-msg', 'Saving…')
  const [clock_in, clock_out] = [from.toISOString(), to.toISOString()]
  const shift = { id, worker, employer: business, clock_in, clock_out, note: note.trim() || null }
  const { error } = (await busy(button, () => saveNew('time_entries', shift)))!
  if (error) return say('mt-msg', `The shift wasn't saved: ${explain(error.message)}`, 'err')
  id = uuid()
  say('mt-msg', `Time entry added ✓ (${fmtHrs(hrs(clock_in, clock_out))} h)`, 'ok')
  // Somebody may have begun with the next one while this one was on its way.
  if (String(typed()) === String(entered)) form.reset()
  window.__reloadTeam?.()
}
