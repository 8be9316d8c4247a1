import { wireAIDrafts } from '../business/ai/drafts'
import { applyBranding, renderGlobalBanner } from '../business/branding'
import { followLanguage } from '../business/reading-language'
import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { prepareFormats } from '../core/format'
import { draw, html } from '../core/html'
import { logOut } from '../core/log-out'
import { portal, publish } from '../core/namespace'
import { followNews } from '../core/news'
import { $ } from '../core/page'
import { drawn } from '../core/pause'
import { personOnDevice, type SignedIn } from '../core/person'
import { isOwn } from '../core/sync/queue'
import { isOffline, sendWaiting, wireOfflineSync } from '../core/sync/replay'
import { ZBQ } from '../core/sync/store'
import { keepUpToDate, newsAt } from '../core/up-to-date'
import { openViews } from '../core/view'
import { run } from '../shell/areas'
import type {} from '../shell/frame'
import { leaveFor, leaveForSignIn } from '../shell/sign-in/go-home'
import { expectTime } from './clock/phone-clock'
import { askBackend, refresh, showKnown, showOthers } from './clock/refresh'
import { jobShown } from './clock/view'
import { wireClock } from './clock/wiring'
import { contextOf, crew, type Facts } from './context'
import { askStart, forgetFacts, keepJob, keptFacts, readFacts } from './facts'
import { greet } from './greeting'
import { expectHours, sinceLastPeriod } from './hours'
import { applyIndustry } from './industry'
import { offerJobs, withFound } from './jobs'
import { showSchedule } from './schedule-notes'
import { within } from './session'

declare module '../core/namespace' {
  interface Portal {
    initWorker?: typeof initWorker
  }
  interface Namespace {
    initWorker?: typeof initWorker
  }
}

/** A phone that was put away for less, as for a photo, has missed nothing. */
const LEARN_AFTER = 300_000
/** Several views ask at once. */
const JUST_NOW = 1000

/** Steps that were taken at visits since the page opened. What was read before one must not undo it on the screen. */
let steps = 0

/** Opens the crew app: at once with what this phone knows from before, then with what the backend says. */
export async function initWorker(): Promise<void> {
  if (!supa) return leaveFor('index')
  const user = personOnDevice() ?? (await supa.auth.getSession()).data.session?.user
  if (!user) return leaveForDoor()
  $('logout')?.addEventListener('click', () => leave(user))
  crew.refresh = refresh
  crew.keepJob = (job) => {
    steps++
    keepJob(user.id, job)
    // Whoever sets out for a visit is about to work there.
    void showKnown()
  }
  publish({ worker: crew })

  const kept = keptFacts(user.id)
  // Whatever else is asked waits for this answer, so it is asked first.
  const asked = askStart(user, sinceLastPeriod())
  expectHours(asked.then((answer) => answer?.hours))
  expectTime(asked.then((answer) => answer?.time))
  const reading = readFacts(user, kept, asked)
  void prepareFormats()
  if (kept) {
    learn(user, kept)
    await showKnown()
    reveal()
    openViews(user.id)
  }
  const answered = kept && askBackend()
  const early = await reading
  const facts = steps ? await readFacts(user, keptFacts(user.id), askStart(user)) : early
  const { role, active } = facts.profile
  if (!personOnDevice()) return leaveForDoor()
  if (role === 'admin') return leaveFor('admin')
  if (role === 'client') return leaveFor('dashboard')
  if (active === false) return showSuspended(user)
  learn(user, facts)
  if (!kept) openViews(user.id)
  void applyBranding()
  void applyIndustry(facts)
  if (answered) {
    await answered
    await showKnown()
    void showOthers()
  } else {
    await refresh()
    reveal()
  }
  keepLearning(user)
  followLanguage(user.id)
  if (crew.profile.employer) followNews(crew.profile.employer, { ofCrew: true })
  await drawn()
  countWaiting()
}

/** Counts in the menu what is to be signed, and what waits for whoever leads a job. */
function countWaiting(): void {
  if (crew.ledJobs.length) void run('initWorkerCrew')
  if (!crew.profile.employer) return
  void run('initWorkerSafety')
  void run('initWorkerFLHA')
}

/** The app stays open for days, and the office goes on planning. */
function keepLearning(user: SignedIn): void {
  let learned = performance.now()
  let learning = Promise.resolve()
  const isOld = (age: number) => performance.now() - learned > age || learned < newsAt()
  const learnAnew = async () => {
    const before = steps
    const kept = keptFacts(user.id)
    const facts = await readFacts(user, kept, askStart(user))
    if (steps !== before) return learnAnew()
    // Without an answer the page knows more than the phone has kept.
    if (facts.jobs === kept?.jobs) return
    const led = crew.ledJobs.length
    learn(user, facts)
    if (!led && crew.ledJobs.length) countWaiting()
  }
  crew.learn = () => {
    if (isOffline() || !isOld(JUST_NOW)) return learning
    learned = performance.now()
    learning = learnAnew()
    return learning
  }
  keepUpToDate({ place: () => $('content'), again: () => isOld(LEARN_AFTER) && crew.learn().then(refresh) })
}

/**
 * Without signal the businesses' sign-in page may be out of reach, and this page is shown in its place: it would send
 * people there for ever. The crew's own sign-in page lies on the phone. A notice of this app was meant for its crew.
 */
function leaveForDoor(): void {
  const standsIn = !window.location.pathname.includes('/worker')
  const isNotice = new URLSearchParams(window.location.search).has('goto')
  leaveForSignIn(isOffline() || standsIn || isNotice ? 'worker-login' : 'index')
}

function learn(user: SignedIn, facts: Facts): void {
  Object.assign(crew, contextOf(user, { ...facts, jobs: withFound(facts.jobs) }))
  // Without an answer whoever needs them asks again.
  if (facts.platform.id) window.__appSettings = facts.platform
  greet()
  showSchedule()
  void offerJobs($('job-select')!, { none: 'No specific job', chosen: jobShown() }).catch(console.warn)
  renderGlobalBanner(facts.platform)
  $('project-nav')!.hidden = !crew.ledJobs.length
}

function reveal(): void {
  wireClock()
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
  // "Today" has put itself on top. Whoever is on the clock sees that first, whatever the view.
  const bar = $('onclock-bar')!
  bar.parentElement!.prepend(bar)
  wireOfflineSync()
  wireAIDrafts()
}

/**
 * Ends this phone's session alone: on another one the person may be on the clock. Punches that wait here can be sent only as their
 * owner: now, or after the next sign-in.
 */
async function leave(user: SignedIn): Promise<void> {
  await within(sendWaiting(), undefined)
  const left = (await ZBQ.all()).filter((write) => isOwn(write, user.id)).length
  if (left && !(await askWhetherToLeave(left))) return
  if (!(await logOut())) return
  forgetFacts(user.id)
  leaveFor('index')
}

async function askWhetherToLeave(left: number): Promise<boolean> {
  const what = left === 1 ? '1 entry has' : `${left} entries have`
  const answer = await openDialog({
    title: `${what} not reached the office yet`,
    note:
      'What you did without a connection stays on this phone and is sent when you sign in here again. ' +
      'If you use another phone from now on, tell your office about it.',
    okText: 'Log out anyway',
    cancelText: 'Stay logged in',
  })
  return Boolean(answer)
}

function showSuspended(user: SignedIn): void {
  const place = $('loading')!
  draw(
    place,
    html`<section class="panel empty"><h1>Your account is switched off</h1>
      <p>Ask your employer to switch it on again. Punches that wait on this phone stay here until then.</p>
      <button type="button" class="btn">Log out</button></section>`,
  )
  place.querySelector('button')?.addEventListener('click', () => leave(user))
  place.hidden = false
  document.querySelector('.app-shell')!.classList.add('switched-off')
}

portal.initWorker = initWorker
publish({ initWorker })
