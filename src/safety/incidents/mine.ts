/*
 * Shows crew members their own latest near-miss reports with the office's answer, and lets them
 * send a new report from a button. A sent report is stored as an open incident under the person's
 * own id, with the photo stored before the row that refers to it. The list is read again once the
 * dialog has ended with something sent.
 */
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { storePhoto } from '../../core/device/photos'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { rightNow } from '../../core/right-time'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { answerPress } from '../press'
import type { Incident } from './register'

type Report = Pick<Incident, 'id' | 'description' | 'occurred_at' | 'status' | 'corrective_action'>

/** The close calls that the crew member reported, with what the office did about them. */
const reports = view<Report[]>({
  id: 'nm-mine',
  unread: 'Your near-miss reports could not be loaded.',
  // At most 20 reports, the newest first. The filter is on the category, which send sets to the
  // chosen kind, so a hazard or an injury reported here is stored but not listed.
  async read() {
    const { data, error } = await supa
      .from('incidents')
      .select('id, description, occurred_at, status, corrective_action')
      .in('worker', WF.worker!.selves)
      .eq('category', 'near_miss')
      .order('occurred_at', { ascending: false })
      .limit(20)
    // Supabase hands back a failure instead of throwing it. Unless it is thrown here, null would
    // pass for a list.
    if (error) throw new Error(error.message)
    return data
  },
  draw(all, element) {
    const list = html`<section class="panel"><header><h2><i data-ic=warn></i> My near-miss reports</h2></header><ul class="rows">${all.map(row)}</ul></section>`
    // Without reports the whole section goes, heading included.
    draw(element, all.length ? list : html``)
  },
  wire: () => answerPress('fx-incident-btn', report),
})

function row({ description, occurred_at, status, corrective_action: action }: Report): Markup {
  const state =
    status === 'resolved'
      ? html`<span class="pill paid"><span class="pic">✓ </span>resolved</span>`
      : html`<span class="pill unpaid">under review by the office</span>`
  return html`<li><div><b${description && html` data-no-tr`}>${description || 'Near-miss'}</b><small>${fmtDate(occurred_at)} · </small>${state}
    ${action && html`<small class="answered"><i data-ic=check></i> Office actioned: ${action}</small>`}</div></li>`
}

/**
 * These values are stored as both kind and category. The near_miss value must stay as it is,
 * because the list above and the severity in send depend on it.
 */
const KINDS = [
  { value: 'near_miss', label: 'Near-miss — close call, nobody hurt' },
  { value: 'hazard', label: 'Hazard — unsafe condition' },
  { value: 'injury', label: 'Injury' },
  { value: 'property', label: 'Property damage' },
  { value: 'other', label: 'Other' },
]

/** Tells the office what happened. What was typed stays until it has arrived there. */
async function report(): Promise<void> {
  // Made once for each opened dialog and not inside save, so a second try after a failure sends
  // the same id.
  const id = uuid()
  const sent = await hasSent({
    title: '⚠️ Report to the office',
    note: 'Anything that hurt someone, nearly did, or is unsafe on site. Reporting early is what stops the real injury. Photos: no faces, documents or medication.',
    fields: [
      { name: 'kind', label: 'What kind?', type: 'select', options: KINDS },
      {
        name: 'what',
        label: 'What happened?',
        type: 'textarea',
        required: true,
        placeholder: 'e.g. Ladder slipped on a wet floor — caught it in time',
      },
      { name: 'where', label: 'Where / site (optional)', placeholder: 'e.g. 2nd-floor washroom' },
      { name: 'photo', label: 'Photo (optional)', type: 'photo' },
    ],
    okText: 'Send to office',
    // A text returned from send is the failure to show; null means that the report was stored.
    save: (entered) => send(id, entered),
  })
  if (sent) await reports.load()
}

async function send(id: string, { kind, what, where, photo }: Record<string, string>): Promise<string | null> {
  const { user, profile } = WF.worker!
  const place = where!.trim()
  // What the person entered, kept apart from the time and the photo's place, which are worked out
  // at each try. A place is added to the description: “Slipped” and “Lobby” give “Slipped ·
  // Location: Lobby”. An injury starts as first_aid, a near miss keeps its own name as severity,
  // and hazard, property and other have none.
  const entered = {
    employer: profile.employer!,
    reported_by: user.id,
    worker: user.id,
    kind,
    category: kind,
    description: what!.trim() + (place && ` · Location: ${place}`),
    severity: kind === 'injury' ? 'first_aid' : kind === 'near_miss' ? kind : null,
    status: 'open',
  }
  const picture = await storePhoto(photo, 'incidents')
  // Without a stored picture the photo column is left out of the row altogether.
  const row = { ...entered, id, occurred_at: rightNow().toISOString(), ...(picture && { photo: picture }) }
  // The third argument describes the report without its id or time, and says merely whether there
  // is a picture, not where it is.
  const { error } = await saveNew('incidents', row, { ...entered, picture: Boolean(picture) })
  if (error) return `Couldn't send the report: ${explain(error.message)}`
  toast('✓ Reported — thank you. Your office safety lead will see it now.')
  return null
}
