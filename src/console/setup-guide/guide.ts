/*
 * Puts a checklist of setup steps at the top of an owner's landing view and removes it for good
 * once it is hidden or finished. showGuide decides whether the person gets one and opens the view;
 * readSteps gathers the steps that this console can show, and draw either lists them or ends the
 * guide. A note kept under the person's id is what stops it from coming back.
 */
import { readSettingsOf } from '../../business/read-settings'
import { draw, html, type Markup } from '../../core/html'
import { keep, recall } from '../../core/memory'
import { $, hasView } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import type { Step } from '../home/first-steps'
import { followStep, stepRow } from '../home/onboarding'
import { readProgress } from '../home/progress'
import type { Person } from '../visitor'
import { setupSteps } from './steps'

const hidden = (person: string) => `wf_setupguide_hide_${person}`

/** Leads an owner through the setup in the order in which each step helps the next, until all is done or they hide it. */
const guide = view<Step[]>({
  id: 'sg-box',
  ofRecord: true,
  read: readSteps,
  draw(steps, box) {
    const done = steps.filter((step) => step.done).length
    // Finishing counts as hiding: the note is kept, so the guide stays away even if a step becomes
    // undone later. It also holds when no step is left after filtering, as 0 equals 0.
    if (done === steps.length) return hide()
    draw(box, checklist(steps, done))
    run('_applyTerminology')
  },
  respond: {
    hide,
    follow: (_id, _steps, button) => followStep(button),
  },
})

/** Puts it over what a new owner sees first. It is there before anything else is, so that nothing moves. */
export function showGuide({ id, role, employer, firmRole, asked }: Person): void {
  // Anybody with an employer or a role in a firm is turned away, so the owner's own id can serve
  // as the id of the business below.
  if (role !== 'client' || employer || firmRole || asked || recall(hidden(id))) return
  const box = document.createElement('div')
  box.id = 'sg-box'
  box.dataset.termScope = ''
  const landing = document.querySelector<HTMLElement>('.app-shell')?.dataset.landing
  $(landing ?? 'view-today')?.prepend(box)
  void guide.open(id)
}

function hide(): void {
  // guide.business is the id given to open, so this writes the same key that showGuide looks up.
  keep(hidden(guide.business), '1')
  $('sg-box')?.remove()
}

async function readSteps(business: string): Promise<Step[]> {
  const [settings, progress] = await Promise.all([readSettingsOf(business), readProgress(business)])
  const steps = setupSteps(settings, progress).filter((step) => hasView(step.view))
  // The step about homeowner jobs opens the settings, so the filter by view lets it through. It
  // has to be dropped by its field where there is no view for such jobs.
  return hasView('view-mkt-jobs') ? steps : steps.filter(({ field }) => field !== 'mkt-trades')
}

function checklist(steps: Step[], done: number): Markup {
  return html`<section class="panel first-steps">
    <header>
      <div><h2>Set up in the right order <span class="pill ${done ? 'paid' : 'unpaid'}">${done} of ${steps.length}</span></h2>
        <p class="note">Ten minutes here and the rest runs itself — each step powers the ones after it.</p></div>
      <button type="button" class="btn bare" data-do="hide">Hide</button>
    </header>
    <ol class="rows">${steps.map(stepRow)}</ol>
  </section>`
}
