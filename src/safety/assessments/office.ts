import { assessmentTitle, hazardName } from '../../business/hazards'
import { supa } from '../../core/client'
import { mapLink } from '../../core/device/position'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { mountListSearch } from '../../core/lists/search'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { type Firm, nameIn } from '../hub/firm'
import { byStatus } from '../hub/groups'
import { readFirm } from '../hub/reading'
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

/** The hazard assessments that crews filed. */
export const assessments = view<Assessments>({
  id: 'flha-panel',
  unread: 'The hazard assessments could not be loaded.',
  async read(business) {
    const newest = (from: number, to: number) =>
      supa
        .from('flha')
        .select('*')
        .eq('employer', business)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to)
    const [all, firm] = await Promise.all([
      pageAll<Assessment>((from, to) => newest(from, whole ? to : LATEST - 1)),
      readFirm(business),
    ])
    return { all, acks: byPaper('assessment', await readAcks('assessment', all)), firm }
  },
  draw(data) {
    const rows = byStatus(
      data.all,
      4,
      (assessment) => row(assessment, data),
      [
        ['pending', '⏳ Collecting signatures'],
        ['submitted', '✓ Submitted to office'],
      ],
      ({ status }) => status,
    )
    const none = html`<tr data-nohit><td colspan="4">No FLHAs submitted yet.</td></tr>`
    const older = html`<tr data-nohit><td colspan="4"><button type="button" class="btn quiet" data-do="older">▾ Show older ones</button></td></tr>`
    draw($('flha-office-list'), data.all.length ? html`${rows}${!whole && data.all.length === LATEST && older}` : none)
  },
  blank: () => $('flha-office-list')?.replaceChildren(),
  wire() {
    mountListSearch({ listId: 'flha-office-list', placeholder: 'Search assessments…' })
  },
  respond: {
    async older() {
      whole = true
      await assessments.load()
    },
    signatures: (id, { all, firm }) => openFlhaSigs(all.find((assessment) => assessment.id === id)!, firm),
  },
})

function placeOf({ job_id, site_label }: Assessment, { jobs }: Firm): string {
  if (!job_id) return site_label || "General / today's route"
  return jobs.find(({ id }) => id === job_id)?.name ?? '—'
}

function row(assessment: Assessment, { acks, firm }: Assessments): Markup {
  const { id, status, created_by, risks, control_measures, gps_lat, gps_lng } = assessment
  const signed = (acks.get(id) ?? []).filter(({ signed_at }) => signed_at).length
  const filer = firm.people.has(created_by) ? nameIn(firm, created_by) : 'Foreman'
  const facts = [fmtDate(assessment.assessment_date ?? assessment.created_at), filer, `${signed} signed`]
  return html`<tr data-id="${id}">
    <td class="ac-lead"><div><b>${placeOf(assessment, firm)}</b> ${statePill(status)}<small>${facts.join(' · ')}</small></div></td>
    <td class="ac-lead"><div>${hazardChips(risks)}</div></td>
    <td class="ac-lead"><div>${control_measures}</div></td>
    <td class="ac-lead"><div class="acts">${gps_lat != null && mapLink(gps_lat, gps_lng)}
      <button type="button" class="mini" data-do="signatures" aria-label="Signatures: ${placeOf(assessment, firm)}">Signatures</button></div></td>
  </tr>`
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
      more: gps_lat != null && html`<p>${mapLink(gps_lat, gps_lng)}</p>`,
      ppe: false,
      day: job_id && assessment.assessment_date,
      job: job_id,
      print(acks, names) {
        if (firm.people.has(created_by)) names.set(created_by, nameIn(firm, created_by))
        return run('_printFlhaDoc', { ...assessment, site_label: placeOf(assessment, firm) }, acks, names, business)
      },
    },
    firm,
    business,
  )
}
