import { readSettingsOf } from '../../business/read-settings'
import { draw, html, type Markup } from '../../core/html'
import { onlyLooks } from '../../core/looking'
import { keep, recall } from '../../core/memory'
import { WF } from '../../core/namespace'
import { hasView } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { followLink } from '../../shell/side-menu'
import { firstSteps, type Step } from './first-steps'
import { readProgress } from './progress'

declare module '../../core/namespace' {
  interface Namespace {
    renderOnboarding?: typeof renderOnboarding
  }
}

const hidden = (business: string) => `zb_onboard_hide_${business}`

/** Leads a new business through the first steps until all are done or somebody hides them. */
const onboarding = view<Step[]>({
  id: 'onboarding-card',
  read: readSteps,
  draw: (steps, card) => draw(card, steps.every(({ done }) => done) ? html`` : checklist(steps)),
  respond: {
    follow: (_id, _steps, button) => followStep(button),
    hide(): Promise<void> {
      keep(hidden(onboarding.business), '1')
      return onboarding.load()
    },
  },
})

export const renderOnboarding = onboarding.open

async function readSteps(business: string): Promise<Step[]> {
  // Who may not see estimates can't send the first one, and who only looks does none of them.
  if (WF.perm?.canMoney === false || onlyLooks() || recall(hidden(business)) === '1') return []
  // Once all are done, no news of the business changes that.
  if (onboarding.data?.every(({ done }) => done)) return onboarding.data
  const [settings, progress] = await Promise.all([readSettingsOf(business), readProgress(business)])
  const steps = firstSteps(settings, progress)
  return steps.filter((step) => hasView(step.view))
}

function checklist(steps: Step[]): Markup {
  const done = steps.filter((step) => step.done).length
  const percent = Math.round((done / steps.length) * 100)
  return html`<section class="panel first-steps">
    <header>
      <div><h2>Welcome — let's get you set up</h2><p class="note">${done} of ${steps.length} done · a few quick steps to a working account</p></div>
      <button type="button" class="btn bare" data-do="hide">Hide</button>
    </header>
    <div class="meter" role="img" aria-label="${percent}% done"><i style="--v:${percent}%"></i></div>
    <ol class="rows">${steps.map(stepRow)}</ol>
  </section>`
}

export function stepRow({ label, why, done, view: place, creates, field, action }: Step): Markup {
  if (done) return html`<li class="done"><i class="step">✓</i><div><s>${label}</s></div></li>`
  return html`<li><i class="step"></i><div><b>${label}</b><small>${why}</small></div>
    <button type="button" class="mini" data-do="follow" data-goto="${place}" data-field="${field}"${creates && html` data-creates`}>${action} →</button></li>`
}

/** Leads to the very setting, or opens the form in which the step is done. */
export function followStep({ dataset: { goto, field, creates } }: HTMLElement): unknown {
  if (field) return run('showSetting', field)
  return creates !== undefined && window.__openCreate ? window.__openCreate(goto!) : followLink(goto!)
}
