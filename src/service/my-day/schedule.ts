/*
 * Builds a worker's agenda from jobs, open tasks and papers, and answers the buttons on its cards.
 * The view recalls what the phone kept, reads anew and hands over to agenda, which sorts entries
 * under headings and gives them to the card functions. Jobs live in the shared crew state rather
 * than in the view's data: an action calls the backend or a report, notes the outcome on the job
 * through learn, and then redraws this view together with the month. Since the jobs may be read
 * again during an await, handlers look a job up by id afterwards instead of trusting the object
 * they started with.
 */
import { crewView, keptPapers, keptTasks } from '../../business/crew-views'
import { aboutVisit } from '../../business/visits/steps'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { grouped } from '../../core/lists/grouped'
import { $ } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { openStored } from '../../core/stored-file'
import { lastRead, ownWaiting, readOrRecall } from '../../core/sync/reads'
import { qCall } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { callAddress } from '../../core/web-address'
import { run } from '../../shell/areas'
import { type Agenda, agendaOf, doneDays, type Entry, nextJob } from './agenda'
import { crew, type Job, jobOf, type Paper, type Task } from './crew'
import { drawChanged } from './draw-changed'
import { finishedCard, jobCard, raised, siteCard, taskCard } from './job-card'
import { month, toggleMonth } from './month'
import { reportArrival, reportWork } from './report'
import { learn, moveOn, type Stage, tell } from './stages'

/** Where the person has to be, and what to do there, stage by stage. */
export const schedule = view<{ jobs: Job[]; tasks: Task[]; papers: Paper[] }>({
  id: 'view-schedule',
  unread: 'Your tasks could not be loaded.',
  // The jobs are known from the start of the app.
  known: async (person) => ({
    jobs: crew().myJobs,
    tasks: await stillOpen(lastRead(keptTasks(person)) ?? []),
    papers: lastRead(keptPapers(person)) ?? [],
  }),
  // Tasks, papers and jobs are fetched side by side. The result of crew().learn() is not used
  // directly; the jobs are picked from crew() once it has finished.
  async read(person) {
    const [tasks, papers] = await Promise.all([
      readOrRecall(keptTasks(person), () => crewView<Task[]>('tasks')),
      readPapers(person),
      crew().learn(),
    ])
    // The jobs must be taken after the await above, or the view would get the list from before
    // learn() ran. Tasks are filtered last, so an end that still waits on the phone also hides a
    // task in a fresh reply.
    return { jobs: crew().myJobs, tasks: await stillOpen(tasks), papers }
  },
  // The jobs handed in are ignored in favour of crew().myJobs. That way a stage noted on a job by
  // learn shows at the next redraw without another read.
  draw: ({ tasks, papers }) =>
    drawChanged($('sched-root')!, agenda(agendaOf(crew().myJobs, tasks, crew().today()), papers)),
  wire: () => $('wk-monthbtn')!.addEventListener('click', toggleMonth),
  respond: {
    stage: (id, _tasks, { dataset }) => moveOn(id, dataset.stage as Stage, redraw),
    seen,
    call: (id, _tasks, button) => call(id, button),
    invoice,
    record: (id) => run('openVisitRecord', jobOf(id)!, crew().profile.employer ?? crew().user.id),
    open: (path) => openStored('project-docs', path),
    arrival: (id) => report(id, reportArrival),
    // The day comes from the nearest element around the button that has data-day. Without one it
    // is undefined, and the report is about the job itself.
    report: (id, _tasks, button) => report(id, reportWork, button.closest<HTMLElement>('[data-day]')?.dataset.day),
  },
})

/** Draws it anew: after the clock was used, and when the jobs were read again. The papers come along before anybody looks at it. */
export async function renderSchedule(): Promise<void> {
  // Before the view has data, just the papers are read here. The month is loaded along with it
  // unless its element is hidden; a hidden one puts false into Promise.all, which counts as
  // settled.
  const reading = schedule.data ? schedule.load() : readPapers(crew().user.id)
  await Promise.all([reading, !$('wk-month')?.hidden && month.load()])
}

/** Those on the screen stay where the phone had no room for a copy. */
function readPapers(person: string): Promise<Paper[]> {
  const reading = readOrRecall(keptPapers(person), () => crewView<Paper[]>('papers'))
  return reading.catch(() => schedule.data?.papers ?? [])
}

function redraw(): void {
  schedule.redraw()
  month.redraw()
}

/** Those that have a day, but for what is done or whose end waits on this phone. */
async function stillOpen(tasks: Task[]): Promise<Task[]> {
  // Looks through the writes of this phone that were not sent yet for tasks set to done. The
  // backend still reports those as open, so without this a finished task would return to the
  // agenda.
  const done = (await ownWaiting()).filter(
    ({ table, payload }) => table === 'worker_tasks' && payload.status === 'done',
  )
  return tasks.filter(
    ({ id, status, due_date }) => status !== 'done' && due_date && !done.some(({ payload }) => payload.id === id),
  )
}

function agenda(all: Agenda, papers: Paper[]): Markup {
  const { left, today, ahead, finished, sites } = all
  const next = nextJob(all)
  const papersOf = grouped(papers, ({ job_id }) => job_id)
  // An entry is told apart by whether it has a job. The next job is recognised by identity, so
  // nextJob has to answer with the very object that is in the entries, not a copy.
  const card = (entry: Entry, due: string) =>
    'job' in entry ? jobCard(entry.job, papersOf.get(entry.job.id), entry.job === next) : taskCard(entry.task, due)
  // True when sites, today, the days ahead and the job list are empty together. It makes the
  // heading for job sites appear with an explanation under it, where the heading would otherwise
  // be left out.
  const nothing = !sites.length && !today.length && !ahead.length && !crew().myJobs.length
  return html`${left.length > 0 && html`<h2>${pictured('⏰ Still open from earlier days')}</h2>`}
    ${left.map(({ day, entries }) => html`<h3>${fmtDate(day)}</h3>${entries.map((entry) => card(entry, `Due ${fmtDate(day)}`))}`)}
    <h2>${pictured(`📅 Today — ${fmtDate(crew().today())}`)}</h2>
    ${today.length ? today.map((entry) => card(entry, 'Due today')) : html`<section class="panel empty"><p>Nothing scheduled for today.</p></section>`}
    ${ahead.length > 0 && html`<h2>${pictured('🗓 Next 7 days')}</h2>`}
    ${ahead.map(({ day, entries }) => html`<h3>${fmtDate(day)}</h3>${entries.map((entry) => card(entry, `Due ${fmtDate(day)}`))}`)}
    ${finished.length > 0 && html`<h2>${pictured('🧾 Recently finished — report still adjustable')}</h2>${finished.map((job) => finishedCard(job, papersOf.get(job.id)))}`}
    ${(sites.length > 0 || nothing) && html`<h2>${pictured('📍 Your job sites')}</h2>`}${sites.map((job) => siteCard(job, papersOf.get(job.id)))}
    ${nothing && html`<section class="panel empty"><p>No job sites assigned to you yet — your employer assigns you to jobs.</p></section>`}`
}

async function seen(id: string): Promise<void> {
  // Day and start are taken from the job before the call, so what gets confirmed is the time the
  // person had on the screen, not one that was planned since.
  const { scheduled_date: p_day, scheduled_start_time: p_start } = jobOf(id)!
  const { error, queued } = await qCall('worker_ack_schedule', { p_job: id, p_day, p_start }, aboutVisit(id))
  if (error) {
    // It may be planned otherwise by now.
    void crew().learn().then(redraw)
    return toast(`Couldn't confirm: ${explain(error.message)}`)
  }
  // Looked up again because the list may have been replaced during the call. A job that is gone by
  // now needs no stamp, and learn ignores an unknown id too.
  const job = jobOf(id)
  if (job) job.schedule_ack_at = rightNow().toISOString()
  learn(id, { waits: Boolean(queued) })
  redraw()
}

async function call(id: string, button: HTMLElement): Promise<void> {
  const { data, error } = await supa.rpc('worker_job_contact', { p_job: id }).retry(false)
  if (error) return toast(`Couldn't fetch the number: ${explain(error.message)}`)
  if (!data?.phone) return toast("No phone on the client's file yet — ask the office to add one.")
  // The button gives way to a link with the number, so the next tap dials. Replacing a focused
  // element drops the focus, which is why the link takes it over.
  const link = document.createElement('a')
  link.className = 'btn quiet'
  link.dataset.noTr = ''
  link.href = callAddress(data.phone)
  draw(link, pictured(`📞 ${data.name || 'Client'} · ${data.phone}`))
  button.replaceWith(link)
  link.focus()
}

async function invoice(id: string): Promise<void> {
  const { data, error } = await supa.rpc('worker_invoice_visit', { p_job: id }).retry(false)
  if (error) return toast(`Couldn't raise it: ${explain(error.message)}`)
  // Marked for a new draft and for one that existed already, and before the redraw, so that the
  // card is drawn with the mark in place.
  raised.add(id)
  redraw()
  toast(
    data.already
      ? `Already raised — ${data.number} is with the office.`
      : `Draft ${data.number || 'invoice'} sent to the office to review and send. Nice work.`,
  )
}

/** `day`: one that is over, of work that goes on. */
async function report(id: string, write: typeof reportWork, day?: string): Promise<void> {
  // Without a day the job itself is reported on. With one, the matching entry of doneDays is used;
  // if no entry has that date, nothing is written.
  const job = jobOf(id)
  const shown = job && day ? doneDays(job).find(({ scheduled_date }) => scheduled_date === day) : job
  if (!job || !shown) return
  try {
    // A past day without work_done_at still lacks its end. If write files nothing for it, tell
    // marks that day as done with the present time. For a day that has its end, or for the current
    // job, an empty answer from write changes nothing.
    const isForgotten = day && !shown.work_done_at
    // Whoever has nothing to report of such a day has finished it all the same.
    const filed = (await write(shown)) || (isForgotten && (await tell(shown, 'done', null, rightNow().toISOString())))
    if (!filed) return
    // Its stages are those of the day that is over.
    learn(id, day ? { waits: filed.waits } : filed)
    redraw()
  } catch (error) {
    toast(`Couldn't save: ${explain((error as Error).message)}`)
  }
}
