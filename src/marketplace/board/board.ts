import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { draw, html } from '../../core/html'
import { onlyLooks } from '../../core/looking'
import { keep, recall } from '../../core/memory'
import { $, say } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { type Band, isFree } from '../words'
import { connectionPage, connectionRows, noSuchConnection, openAsJob, setOutcome } from './connections'
import { jobPage, noSuchJob, showInterest, withdrawInterest } from './job'
import { jobCards, noJobs, type Readiness } from './jobs'
import { type Connection, type Job, named } from './records'
import { isHere, type Route, routeNow } from './route'
import { keepDraft, readTalk, send } from './thread'

interface Board {
  jobs: Job[]
  /** How many there are, those included that aren't listed. */
  total: number
  accepted: boolean
  bands: Band[]
  /** Read when nothing is listed: it says why. */
  readiness: Readiness | null
  connections: Connection[]
  /** What the address asked for when this was read, and the job where it isn't listed. */
  route: Route
  unlisted?: Job | undefined
}

const ELSEWHERE = 'see Settings for the price list'

/** The jobs that homeowners posted for businesses like this one, and the homeowners who chose it. */
const board = view<Board>({
  id: 'view-mkt-jobs',
  unread: 'The homeowner jobs could not be loaded.',
  read,
  draw: show,
  blank() {
    for (const place of ['mkt-jobs', 'mkt-conns']) $(place)!.replaceChildren()
    $('mkt-fee-note')!.textContent = ELSEWHERE
  },
  respond: {
    refresh: () => true,
    settings: (_id, _stored, { dataset }) => run('showSetting', dataset.value!),
    interest: (id, stored) => showInterest(jobOf(stored, id)!),
    withdraw: withdrawInterest,
    outcome: (id, _stored, { dataset }) => setOutcome(id, dataset.value!),
    job: (id, stored): Promise<boolean> => openAsJob(connectionOf(stored, id)!, board.business),
    send: (id, _stored, button) => send(id, button),
  },
  wire(element) {
    countVisit()
    element.addEventListener('input', ({ target }) => {
      const field = target as HTMLInputElement
      if (field.matches('[data-draft]')) keepDraft(field.closest<HTMLElement>('[data-id]')!.dataset.id!, field.value)
    })
    element.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing || !(event.target as Element).matches('[data-draft]')) return
      ;(event.target as Element).parentElement!.querySelector('button')!.click()
    })
    element.addEventListener('click', ({ target }) => {
      if ((target as Element).closest('.postings a')) leftAt = window.scrollY
    })
    // A link, Back, and an address that was typed come by the first; the menu replaces the address and tells by the second.
    for (const change of ['hashchange', 'wrenfold:address']) window.addEventListener(change, follow)
  },
})

const jobOf = ({ jobs, unlisted }: Board, id: string) => [...jobs, unlisted].find((job) => job?.id === id)
const connectionOf = ({ connections }: Board, id: string) => connections.find((one) => one.id === id)

async function read(): Promise<Board> {
  const route = routeNow()
  const [open, connections] = await Promise.all([
    supa.rpc('marketplace_open_jobs', {}).throwOnError(),
    supa.rpc('my_marketplace_connections').throwOnError(),
  ])
  const { jobs, total, accepted, bands }: Board = open.data
  const stored: Board = {
    jobs: jobs.map(named),
    total,
    accepted,
    bands: bands ?? [],
    readiness: null,
    connections: connections.data.map(named),
    route,
  }
  if (!jobs.length) stored.readiness = (await supa.rpc('my_marketplace_readiness').throwOnError()).data
  if (route.kind === 'job' && !jobOf(stored, route.id)) {
    const { data } = await supa.rpc('marketplace_open_jobs', { p_job: route.id }).throwOnError()
    stored.unlisted = data.jobs.map(named)[0]
  }
  return stored
}

function show(stored: Board): void {
  const { jobs, total, accepted, bands, readiness, connections } = stored
  const { kind, id } = routeNow()
  $('mkt-intro-panel')!.hidden = kind === 'connection'
  $('mkt-jobs-panel')!.hidden = kind === 'connection'
  for (const part of document.querySelectorAll<HTMLElement>('#mkt-conns-panel > :is(header, .note)'))
    part.hidden = kind === 'connection'
  $('mkt-open-count')!.textContent = total ? String(total) : ''
  $('mkt-fee-note')!.textContent = isFree(bands) ? '$0 today' : ELSEWHERE
  const gate = html`<b>Not accepting yet:</b> accept marketplace connections in <button type="button" class="btn-pay" data-do="settings" data-value="mkt-terms-doc">Settings → Homeowner marketplace</button> to show interest.`
  say('mkt-gate', accepted ? '' : gate, accepted ? '' : 'warn')

  if (kind === 'job') showJob(stored, id)
  else draw($('mkt-jobs'), jobs.length || !readiness ? jobCards(jobs, total, bands) : noJobs(readiness))

  const chosen = connectionOf(stored, id)
  draw(
    $('mkt-conns'),
    kind !== 'connection'
      ? connectionRows(connections, bands)
      : chosen
        ? connectionPage(chosen, bands)
        : noSuchConnection,
  )
  if (chosen) readTalk(id)
  // What is known shows at once. The rest was read for another address.
  else if (id && stored.route.id !== id && !jobOf(stored, id)) void board.load()
}

function showJob(stored: Board, id: string): void {
  const job = jobOf(stored, id)
  if (job && !job.i_opened && !onlyLooks()) {
    void supa.rpc('marketplace_job_viewed', { p_job: id }).then()
    job.i_opened = true
    job.opened_by = (job.opened_by ?? 0) + 1
  }
  const isLookedUp = stored.route.id === id
  draw(
    $('mkt-jobs'),
    job ? jobPage(job, stored.bands, stored.accepted) : isLookedUp ? noSuchJob : html`<span class="sk"></span>`,
  )
}

/** Where the list was left, for whoever comes back to it. */
let leftAt = 0
let last: Route = routeNow()

/** Shows what the address asks for now. */
function follow(): void {
  if (!isHere() || !board.data) return
  const route = routeNow()
  if (route.id === last.id) return
  last = route
  board.redraw()
  if (route.kind === 'board') window.scrollTo(0, leftAt)
}

/** The owner of the platform sees how many look at the jobs, and not who. */
function countVisit(): void {
  const visitor = recall('wf_vid') ?? uuid()
  keep('wf_vid', visitor)
  void supa.rpc('page_seen', { p_page: 'marketplace-jobs', p_visitor: visitor }).then()
}
