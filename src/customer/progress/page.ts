/*
 * Shows a customer how far their project has come and what was done on site; they can only read
 * here. `openProgress` fetches the project by its link, and `projectView` draws the stages, the
 * share that is done and the list of updates.
 */
import { dateFormat, readDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { content, openLink, showNotice } from '../link'
import { STAGES, standOf } from './progress'

interface Project {
  name?: string | null
  phase?: number | null
  progress?: number | null
  business?: string | null
  phone?: string | null
  email?: string | null
  customer_name?: string | null
  updates?: Update[] | null
}

interface Update {
  date?: string | null
  weather?: string | null
  work_done?: string | null
}

const TEXTS = {
  invalid: 'This project link is invalid.',
  notFound: 'Sorry, this project could not be found. The link may have expired — please contact us.',
}

/** Where a customer's project stands, and what happened on site lately. */
export async function openProgress(): Promise<void> {
  const opened = await openLink<Project>(TEXTS, (client, tok) => client.rpc('job_progress', { tok }))
  if (!opened) return
  // An answer without a name counts as no project, although `openLink` let it pass.
  if (!opened.found.name) return void showNotice(TEXTS.notFound)
  draw(content, projectView(opened.found))
}

function projectView(project: Project): Markup {
  const { name, business, phone, email, customer_name, updates } = project
  // `stage` counts from 1, while the places in `STAGES` count from 0. At stage 3 the entries at 0
  // and 1 are done, the one at 2 is the current step, and later ones stay unmarked.
  const { stage, done } = standOf(project)
  // Only a real business name is marked `data-no-tr`; the stand-by 'Your contractor' is the page's
  // own wording.
  return html`<section class="panel progress">
      <header><p><b${business && html` data-no-tr`}>${business || 'Your contractor'}</b><br>${[phone, email].filter(Boolean).join(' · ')}</p><p class="cap">PROJECT</p></header>
      <h1 data-no-tr>${name}</h1>
      ${customer_name && html`<p class="muted">Prepared for ${customer_name}</p>`}
      <ol class="track">${STAGES.map(
        (label, at) =>
          html`<li class="${at + 1 < stage && 'done'}"${at + 1 === stage && html` aria-current="step"`}>${label}</li>`,
      )}</ol>
      <p class="share"><span>Overall progress</span><b>${done}%</b></p>
      <div class="meter" style="--v:${done}%"><span></span></div>
      <p>Current stage: <b>${STAGES[stage - 1]}</b></p>
    </section>
    <section class="panel">
      <h2><i data-ic=clipboard></i> Recent updates from site</h2>
      ${updates?.length ? html`<ul class="updates">${updates.map(updateView)}</ul>` : html`<p class="muted">No progress updates posted yet — check back soon.</p>`}
    </section>
    <footer>Live project status · Powered by Wrenfold</footer>`
}

/**
 * Made once and used for all updates.
 */
const days = dateFormat({ weekday: 'short', month: 'short', day: 'numeric' })

function updateView({ date, weather, work_done }: Update): Markup {
  // If no day can be read from the date, the update still appears, just without one.
  const day = readDate(date)
  return html`<li><b>${day && days.format(day)}${weather && ` · ${weather}`}</b><p data-no-tr>${work_done}</p></li>`
}
