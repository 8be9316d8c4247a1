/*
 * Shows a business the hazard assessments that its crews filed, and opens the signatures of one.
 * Reading gets the assessments and the firm side by side, then the signatures and jobs that belong
 * to those rows. Drawing turns each row into a flat record with its place, filer and count of
 * signatures, and the table's cells work from that alone. A press on a row finds the assessment
 * again by its id among the rows that were read and hands it to the signing sheet. Whether the
 * list is cut to the latest is kept in the module, so the switch has to be set before a reload.
 */
import { assessmentTitle, hazardName } from '../../business/hazards'
import { supa } from '../../core/client'
import { mapLink } from '../../core/device/position'
import { fmtDate } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { type Firm, nameIn } from '../hub/firm'
import { readFirm, withJobs } from '../hub/reading'
import { byPaper, showSignatures } from '../signing/office'
import { type Ack, type Assessment, readAcks } from '../signing/papers'
import { dotted, statePill } from '../signing/rows'
import { hazardChips } from './hazards'

interface Assessments {
  all: Assessment[]
  acks: Map<string, Ack[]>
  firm: Firm
}

/** A few weeks of a busy crew. */
const LATEST = 80

/** Whether older ones are shown, too: after an accident somebody asks for those of that morning. */
let whole = false

/**
 * An assessment with what its table row needs worked out beforehand. `state` repeats `status`,
 * whose values `pending` and `submitted` are the keys of the table's groups.
 */
interface Filed extends Assessment {
  state: string
  place: string
  filer: string
  signed: number
}

/**
 * Without a date of its own, an assessment counts for the day it was stored.
 */
const dayOf = ({ assessment_date, created_at }: Assessment) => fmtDate(assessment_date ?? created_at)

const list = heldTable<Filed>({
  body: 'flha-office-list',
  called: 'assessments',
  columns: [
    { head: 'Project / date', text: (one) => `${one.place} · ${dayOf(one)}`, cell: placeCell, as: 'ac-lead' },
    {
      head: 'Hazards',
      text: ({ risks }) => risks?.map(hazardName).join(', '),
      cell: ({ risks }) => html`<div>${hazardChips(risks)}</div>`,
      as: 'ac-lead',
    },
    {
      head: 'Controls',
      text: ({ control_measures }) => control_measures,
      cell: ({ control_measures }) => html`<div>${control_measures}</div>`,
      as: 'ac-lead',
    },
    { head: 'GPS', cell: actionsCell, as: 'ac-lead' },
  ],
  groups: { pending: '⏳ Collecting signatures', submitted: '✓ Submitted to office' },
  search: 'Search assessments…',
  empty: 'No FLHAs submitted yet.',
})

/** The hazard assessments that crews filed. */
export const assessments = view<Assessments>({
  id: 'flha-panel',
  unread: 'The hazard assessments could not be loaded.',
  async read(business) {
    // The id settles the order among rows stored at the same moment. Without it, two pages could
    // repeat one of them or miss it.
    const newest = (from: number, to: number) =>
      supa
        .from('flha')
        .select('*')
        .eq('employer', business)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to)
    // A range includes its end, so 0 to 79 asks for 80 rows. Once `whole` is set, the paging
    // decides on the end itself.
    const [all, firm] = await Promise.all([
      pageAll<Assessment>((from, to) => newest(from, whole ? to : LATEST - 1)),
      readFirm(business),
    ])
    // Signatures and jobs are looked up for the rows just read, so neither can start before those
    // are there.
    return { all, acks: byPaper('assessment', await readAcks('assessment', all)), firm: await withJobs(firm, all) }
  },
  draw({ all, acks, firm }) {
    list.show(
      all.map((one) => ({
        ...one,
        state: one.status,
        place: placeOf(one, firm),
        filer: firm.people.has(one.created_by) ? nameIn(firm, one.created_by) : 'Foreman',
        signed: (acks.get(one.id) ?? []).filter(({ signed_at }) => signed_at).length,
      })),
    )
    // With 79 rows there is nothing older to fetch; with 80 there may be, so the button stays.
    $('flha-older')!.hidden = whole || all.length < LATEST
  },
  blank: () => $('flha-office-list')?.replaceChildren(),
  respond: {
    // `read` looks at `whole`, so it is set first. It stays set, and later loads bring the older
    // ones as well.
    async older() {
      whole = true
      await assessments.load()
    },
    signatures: (id, { all, firm }) => openFlhaSigs(all.find((assessment) => assessment.id === id)!, firm),
  },
})

/**
 * Without a job the typed label counts, and an empty one gives the general wording. A job that
 * isn't among the firm's jobs gives a dash.
 */
function placeOf({ job_id, site_label }: Assessment, { jobs }: Firm): string {
  if (!job_id) return site_label || "General / today's route"
  return jobs.find(({ id }) => id === job_id)?.name ?? '—'
}

function placeCell(one: Filed): Markup {
  const { place, status, filer, signed } = one
  return html`<div><b>${place}</b> ${statePill(status)}<small>${dayOf(one)} · ${theirs(filer)} · ${signed} signed</small></div>`
}

/**
 * Compared with null because 0 is a real latitude, which a plain truth test would drop.
 */
function actionsCell({ place, gps_lat, gps_lng }: Filed): Markup {
  return html`<div class="acts">${gps_lat != null && mapLink(gps_lat, gps_lng)}
    <button type="button" class="mini" data-do="signatures" aria-label="Signatures: ${place}">Signatures</button></div>`
}

function openFlhaSigs(assessment: Assessment, firm: Firm): Promise<void> {
  const { business } = assessments
  const { id, status, created_by, risks, control_measures, gps_lat, gps_lng, job_id } = assessment
  const day = fmtDate(assessment.assessment_date ?? assessment.created_at)
  const title = assessmentTitle()
  return showSignatures(
    {
      kind: 'assessment',
      id,
      title: `⚠️ ${title}`,
      line: dotted([
        placeOf(assessment, firm),
        day,
        status === 'submitted' ? '✓ Submitted to office' : '⏳ collecting signatures',
      ]),
      sections: [
        ['Hazards:', risks?.map(hazardName).join(', ') || 'no major hazards'],
        ['Control measures:', control_measures],
      ],
      more: gps_lat != null && html`<p>${mapLink(gps_lat, gps_lng, 'GPS location')}</p>`,
      ppe: false,
      day: job_id && assessment.assessment_date,
      job: job_id,
      // The filer is added to the names handed in, as they may not be among those who signed. The
      // print also gets the place as shown on screen instead of the bare label.
      print(acks, names) {
        if (firm.people.has(created_by)) names.set(created_by, nameIn(firm, created_by))
        return run('_printFlhaDoc', { ...assessment, site_label: placeOf(assessment, firm) }, acks, names, business)
      },
    },
    firm,
    business,
  )
}
