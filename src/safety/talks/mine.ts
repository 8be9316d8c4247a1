/*
 * Shows a crew member the briefings to read and sign, and lets those who lead a job post new ones.
 * The view reads papers, entries and crews together; each drawing sets the badge and builds the
 * rows, and opening a row passes `layOpen` a function that looks the paper up anew. The form is
 * added at the first drawing at which the person leads a job. Its `id` is shared between opening
 * and posting: opening sets a new one, posting only uses it.
 */
import { talkParts } from '../../business/signing'
import { busy } from '../../core/busy'
import { offerAnew } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { type FormPage, formPage } from '../../core/lists/form-page'
import { publish, WF } from '../../core/namespace'
import { $, say, setBadge } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { view } from '../../core/view'
import { type Papers, readPapers, type Talk } from '../signing/papers'
import { followSignatures, paperRow } from '../signing/rows'
import { layOpen, type Sheet } from '../signing/sheet'
import { nameIn, signersOf, standingOf } from '../signing/standing'
import { speakTrade } from '../wording'
import { clearTalk, drawTalkForm, renewTalkDay, talkIn } from './form'

declare module '../../core/namespace' {
  interface Namespace {
    initWorkerSafety?: typeof initWorkerSafety
  }
}

/**
 * Stays undefined until `offerForm` has run, which keeps later drawings from adding the form and
 * its listeners again.
 */
let page: FormPage | undefined

/** However often it is sent, it is one briefing. */
let id = uuid()

/** The crew's toolbox talks and checklists. */
const talks = view<Papers<Talk>>({
  id: 'view-safety',
  unread: 'Your toolbox talks could not be loaded.',
  read: () => readPapers('talk', `safety_items_${WF.worker!.profile.employer}`),
  draw(all) {
    // The office may make somebody the lead of a job while their app is open.
    if (!page && WF.worker!.ledJobs.length) offerForm()
    const { papers } = all
    // The view is opened with the worker's user id, so `business` holds the person here, not a
    // firm.
    const me = talks.business
    // Read but unsigned still counts: of four papers with one signed, one read and two new, the
    // badge shows 3.
    setBadge('badge-safety', papers.filter(({ id }) => standingOf(acksOf(all, id), me) !== 'signed').length)
    const none = html`<tr data-nohit><td colspan="3">No safety items posted yet.</td></tr>`
    draw($('safety-list'), papers.length ? html`${papers.map((talk) => row(talk, all))}` : none)
  },
  blank: () => $('safety-list')?.replaceChildren(),
  respond: {
    open(id) {
      // Looked up at each call, because a reload replaces the data. Once the paper is no longer in
      // it, the answer is undefined and `layOpen` closes the dialog.
      const shown = () => talks.data?.papers.find((talk) => talk.id === id)
      layOpen(() => shown() && sheetOf(shown()!, talks.data!), talks.load)
    },
  },
  wire: () => followSignatures(talks),
})

/** Counts what is to be signed; the view opens with it. */
function initWorkerSafety(): Promise<void> {
  return talks.open(WF.worker!.user.id)
}

const acksOf = ({ acks }: Papers<Talk>, id: string) => acks.filter(({ safety_item }) => safety_item === id)
const titleOf = ({ kind, title }: Talk) => `${kind === 'checklist' ? '📋' : '🦺'} ${title}`
const lineOf = ({ topic_date, presented_by }: Talk) =>
  [topic_date && fmtDate(topic_date), presented_by && `Presented by ${presented_by}`].filter(Boolean).join(' · ')

/** Whose signatures the person collects for it; undefined where somebody else does, or the office. */
function signers({ job_id }: Talk, { crews }: Papers<Talk>): string[] | null | undefined {
  // Three answers with different effects: a list gives the count and names, null means a lead
  // whose crew couldn't be read, and undefined leaves the submission part out of the sheet.
  const { user, ledJobs } = WF.worker!
  return ledJobs.some(({ id }) => id === job_id) ? signersOf(job_id, crews, user.id) : undefined
}

function row(talk: Talk, all: Papers<Talk>): Markup {
  // Names are shown whatever the status, because the office posts its briefings as submitted from
  // the start: with 'before', nobody missing would be named on those.
  return paperRow({
    id: talk.id,
    title: titleOf(talk),
    line: lineOf(talk),
    acks: acksOf(all, talk.id),
    signers: signers(talk, all),
    submitted: talk.status === 'submitted',
    nameOf: (worker) => nameIn(all.crews, worker, talks.business),
    words: { read: 'Read — signature pending', new: 'Not read yet', missing: 'Unsigned briefing', open: 'Open form' },
    naming: 'always',
  })
}

/**
 * Built anew for each drawing of the dialog, so entries and signers match the last reload. No
 * `print` is given, so the sheet has no print button.
 */
function sheetOf(talk: Talk, all: Papers<Talk>): Sheet {
  return {
    kind: 'talk',
    id: talk.id,
    employer: talk.employer,
    title: titleOf(talk),
    name: talk.title,
    line: lineOf(talk),
    parts: talkParts(talk),
    note: "This is a read-only copy — you can read it but can't change it. Confirm and sign below.",
    ppe: talk.ppe ?? [],
    acks: acksOf(all, talk.id),
    signers: signers(talk, all),
    nameOf: (worker) => nameIn(all.crews, worker, talks.business),
    submitted: talk.status === 'submitted',
    words: {
      read: 'I have read this form',
      submit: 'All crew have signed — submit this toolbox talk to the office?',
    },
  }
}

/** Who leads a job runs its briefings. */
function offerForm(): void {
  const buttons = html`<p class="msg" id="ws-msg" role="status"></p>
    <div class="acts"><button class="btn" id="ws-post">Post to crew</button><button type="button" class="btn quiet" id="ws-cancel">Cancel</button></div>`
  // Has to come before the lookups below: the post and cancel buttons are part of what is drawn
  // here.
  drawTalkForm('ws', 'Your name', buttons)
  page = formPage({
    formId: 'ws-form',
    label: '＋ New toolbox talk / checklist',
    backLabel: 'Back to safety list',
    btnClass: 'cat-add quiet',
  })!
  speakTrade(page)
  page.addBtn.addEventListener('click', () => {
    clearTalk('ws')
    renewTalkDay('ws')
    offerLed()
    $<HTMLSelectElement>('ws-kind')!.selectedIndex = 0
    // Set on opening and not on posting, so a second try after a failure carries the same id.
    id = uuid()
    say('ws-msg')
  })
  $('ws-cancel')!.addEventListener('click', page.close)
  $('ws-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('ws-post'), post)
  })
}

/** The jobs that the person leads by now. */
function offerLed(): void {
  // Built at each opening, since the jobs a person leads can change while the app is open.
  const jobs = WF.worker!.ledJobs.map((job) => html`<option value="${job.id}">${job.name}</option>`)
  offerAnew($<HTMLSelectElement>('ws-job')!, html`${jobs}`)
}

async function post(): Promise<void> {
  const talk = talkIn('ws')
  // A lead has to name a project; only the office's form lets a briefing go without one.
  if (!talk.job_id) return say('ws-msg', 'Pick a project.', 'err')
  if (!talk.title) return say('ws-msg', 'Enter a topic / title.', 'err')
  say('ws-msg', 'Posting…')
  // Kept for the timer below, as `id` changes when the form is opened again.
  const posted = id
  // Starts as pending: the crew signs first, then the lead submits it from the sheet.
  const row = { ...talk, id, employer: WF.worker!.profile.employer!, status: 'pending', active: true }
  const { error } = await saveNew('safety_items', row)
  if (error) return say('ws-msg', `Couldn't post: ${explain(error.message)}`, 'err')
  say('ws-msg', 'Posted ✓ — your crew will see it on their phones.', 'ok')
  await talks.load()
  // Leaves the confirmation readable for 800 ms. If a new briefing was begun meanwhile, the ids
  // differ and its form stays open.
  setTimeout(() => posted === id && page!.close(), 800)
}

publish({ initWorkerSafety })
