/*
 * Takes a new incident from the office's form and stores it for the business that the hub shows.
 * The choices are refreshed separately from sending, and sending waits until the hub has its data.
 * After a success the form gets a new id, the tab goes back to its list and the hub loads again;
 * after a failure everything stays as typed, ready for another try under the same id.
 */
import { offerJobs } from '../../business/jobs/choices'
import { eachOnce, nameToChoose, readPeople } from '../../business/people/people'
import { busy } from '../../core/busy'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { attachVoice } from '../../core/device/voice'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { hasArrived } from '../../core/has-arrived'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import type { View } from '../../core/view'
import { backToList } from '../hub/tabs'

/** However often the form is sent, it is one incident. */
let id = uuid()

/**
 * Blank counts as missing: spaces alone give null, which stops an empty description and leaves the
 * job or worker unset.
 */
const text = (field: string) => textIn(`inc-${field}`).trim() || null

export function wireIncidentForm(hub: View<unknown>): void {
  for (const field of ['inc-desc', 'inc-corr']) attachVoice($<HTMLTextAreaElement>(field))
  $('inc-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('inc-save'), () => save(hub))
  })
}

/** The day, the jobs at work and the people, as they are now; what was chosen stays. */
export async function offerChoices(business: string): Promise<void> {
  $<HTMLInputElement>('inc-date')!.defaultValue = today10()
  const [people] = await Promise.all([
    readPeople(business),
    offerJobs($<HTMLSelectElement>('inc-job'), business, { none: '— No specific project —' }),
  ])
  // Redrawing the options loses the selection, so it is read first and put back afterwards.
  const chosen = textIn('inc-worker')
  const choices = eachOnce(people).map(
    (person) => html`<option value="${person.id}">${nameToChoose(person, 'Worker')}</option>`,
  )
  draw($('inc-worker'), html`<option value="">—</option>${choices}`)
  put('inc-worker', chosen)
}

async function save(hub: View<unknown>): Promise<void> {
  const description = text('desc')
  if (!description) return say('inc-msg', 'Describe what happened.', 'err')
  if (!hub.data) {
    return say('inc-msg', "The lists of projects and people aren't here yet. Wait a moment and try again.", 'err')
  }
  const kind = textIn('inc-kind')
  const nearMiss = kind === 'near_miss'
  // The severity field is ignored for a near miss. With that kind and an empty category, both
  // severity and category become near_miss and lost_time is false.
  const severity = nearMiss ? 'near_miss' : textIn('inc-sev')
  // A chosen day is stored as noon local time, so that the conversion to UTC doesn't push it to a
  // neighbouring date: noon at UTC-5 becomes 17:00 on the same day. Without a day it is the
  // present moment.
  const day = textIn('inc-date')
  const { error } = await saveNew('incidents', {
    id,
    employer: hub.business,
    job_id: text('job'),
    worker: text('worker'),
    reported_by: window.__auditActor || hub.business,
    kind,
    severity,
    category: text('cat') ?? (nearMiss ? 'near_miss' : null),
    description,
    corrective_action: text('corr'),
    lost_time: ['lost_time', 'fatality'].includes(severity),
    occurred_at: (day ? new Date(`${day}T12:00`) : new Date()).toISOString(),
    status: 'open',
  })
  // An error doesn't prove that the row is missing, since an earlier try may have got through. If
  // hasArrived finds it, the form carries on as after a plain success.
  if (error && !(await hasArrived('incidents', id, error))) {
    return say('inc-msg', `The incident wasn't logged: ${explain(error.message)}`, 'err')
  }
  // Changing the id any earlier would let a retry store the same incident twice.
  id = uuid()
  // Kind, severity, job, worker and date stay as chosen for the next incident.
  for (const field of ['inc-cat', 'inc-desc', 'inc-corr']) put(field, '')
  say('inc-msg', 'Incident logged ✓', 'ok')
  backToList('incidents')
  await hub.load()
}
