/*
 * Shows a crew member the hazard assessments that concern them, counts those they haven't signed,
 * and opens one as a sheet to read, sign, submit or print. The view is opened with the person's
 * user id, so mine.business is that id and not an employer's. What it reads, papers with their
 * signatures and crews, feeds the rows, the badge and the sheet alike. The form for new
 * assessments is wired to the same view: it takes the crews from it to order its hazards, and
 * loads it again after a post.
 */
import { assessmentTitle, hazardName } from '../../business/hazards'
import { assessmentParts } from '../../business/signing'
import { mapLink } from '../../core/device/position'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { type Assessment, type Papers, readPapers, readSignatures } from '../signing/papers'
import { followSignatures, paperRow } from '../signing/rows'
import { layOpen, type Sheet } from '../signing/sheet'
import { nameIn, namesOnPaper, signersOf, standingOf } from '../signing/standing'
import { renewHazards, wireForm } from './form'
import { hazardChips } from './hazards'

declare module '../../core/namespace' {
  interface Namespace {
    initWorkerFLHA?: typeof initWorkerFLHA
  }
}

/** The hazard assessments of the crew member's jobs, and their own general ones. */
export const mine = view<Papers<Assessment>>({
  id: 'view-flha',
  unread: 'Your hazard assessments could not be loaded.',
  read: (me) => readPapers('assessment', `flha_${me}`),
  draw(all) {
    const { papers } = all
    setBadge('badge-flha', papers.filter(({ id }) => standingOf(acksOf(all, id), mine.business) !== 'signed').length)
    draw($('flha-list'), papers.length ? html`${papers.map((paper) => row(paper, all))}` : none())
    renewHazards()
  },
  blank: () => $('flha-list')?.replaceChildren(),
  respond: {
    open(id) {
      // Looked up anew at each call, since loading replaces the data: the sheet can then show new
      // signatures, and gets undefined once the paper is gone from the list.
      const shown = () => mine.data?.papers.find((paper) => paper.id === id)
      layOpen(() => shown() && sheetOf(shown()!, mine.data!), mine.load)
    },
  },
  wire() {
    followSignatures(mine)
    wireForm(mine)
  },
})

/** Counts what is to be signed; the view opens with it. */
function initWorkerFLHA(): Promise<void> {
  return mine.open(WF.worker!.user.id)
}

const acksOf = ({ acks }: Papers<Assessment>, id: string) => acks.filter(({ flha_id }) => flha_id === id)
/**
 * The form stores null for an emptied date; the day it was created then stands in.
 */
const dayOf = ({ assessment_date, created_at }: Assessment) => fmtDate(assessment_date ?? created_at)
const placeOf = (paper: Assessment) => WF._jobLabel!(paper, WF.worker!.jobName, 'Project')

/** Whose signatures the person collects for it; undefined where somebody else does. */
function signers({ job_id, created_by }: Assessment, { crews }: Papers<Assessment>): string[] | null | undefined {
  const { user, ledJobs } = WF.worker!
  // Leading the job comes first: whoever leads it and also wrote the paper collects the crew's
  // signatures, not just their own. A general check has no job, so its author signs alone.
  if (ledJobs.some(({ id }) => id === job_id)) return signersOf(job_id, crews, user.id)
  return created_by === user.id ? [user.id] : undefined
}

function none(): Markup {
  const word = WF._term?.('hazard assessments') ?? 'hazard assessments'
  const next = WF.worker!.ledJobs.length ? ' — tap ＋ New FLHA each morning before work starts.' : '.'
  return html`<tr data-nohit><td colspan="3">No ${word} yet${next}</td></tr>`
}

/**
 * The row shows the first four hazards; of six, the last two are seen on the sheet, which lists
 * them all.
 */
function row(paper: Assessment, all: Papers<Assessment>): Markup {
  return paperRow({
    id: paper.id,
    title: placeOf(paper),
    line: html`${dayOf(paper)}<br>${hazardChips(paper.risks, 4)}`,
    acks: acksOf(all, paper.id),
    signers: signers(paper, all),
    submitted: paper.status === 'submitted',
    nameOf: (worker) => nameIn(all.crews, worker, mine.business),
    words: { read: 'Read — sign pending', new: 'Not signed', missing: 'Unsigned', open: 'Open' },
    naming: 'before',
  })
}

function sheetOf(paper: Assessment, all: Papers<Assessment>): Sheet {
  const { id, employer, risks, control_measures, gps_lat, gps_lng } = paper
  const nameOf = (worker: string) => nameIn(all.crews, worker, mine.business)
  const name = `${placeOf(paper)} · ${dayOf(paper)}`
  // A latitude of 0 is a real place, so the link is left out only where there is none.
  return {
    kind: 'assessment',
    id,
    employer,
    title: `⚠️ ${assessmentTitle()}`,
    name,
    line: name,
    parts: assessmentParts((risks ?? []).map(hazardName), control_measures),
    more: gps_lat != null && html`<p>${mapLink(gps_lat, gps_lng, 'GPS location')}</p>`,
    note: 'Read this hazard assessment, then sign to confirm you understand the risks and controls for today.',
    ppe: [],
    acks: acksOf(all, id),
    signers: signers(paper, all),
    nameOf,
    submitted: paper.status === 'submitted',
    words: {
      read: 'I have read this assessment',
      submit: 'All crew have signed — submit this hazard assessment to the office?',
    },
    async print() {
      // Read afresh for the printout, as others may have signed since the list was loaded.
      const acks = await readSignatures('assessment', id)
      // The place as shown here overrides the stored site_label, which the form fills only for a
      // general check.
      await run('_printFlhaDoc', { ...paper, site_label: placeOf(paper) }, acks, namesOnPaper(all.crews), employer)
    },
  }
}

publish({ initWorkerFLHA })
