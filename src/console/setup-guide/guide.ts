import { customers } from '../../business/customers/customers'
import { people } from '../../business/people/people'
import { readSettingsOf } from '../../business/read-settings'
import { actingFor, supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { keep, recall } from '../../core/memory'
import { $, hasView } from '../../core/page'
import { pause } from '../../core/pause'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import type { Step } from '../home/first-steps'
import { followStep, stepRow } from '../home/onboarding'
import { setupSteps } from './steps'

/** A new owner first looks at their figures. */
const PATIENCE = 2500
const MARKETPLACE = 'view-mkt-jobs'

const hidden = (person: string) => `wf_setupguide_hide_${person}`

/** Leads an owner through the setup in the order in which each step helps the next, until all is done or they hide it. */
const guide = view<Step[]>({
  id: 'sg-box',
  read: readSteps,
  draw(steps, box) {
    const done = steps.filter((step) => step.done).length
    if (done === steps.length) return hide()
    draw(box, checklist(steps, done))
    run('_applyTerminology')
  },
  respond: {
    hide,
    follow: (_id, _steps, button) => followStep(button),
  },
})

async function mount(): Promise<void> {
  await pause(PATIENCE)
  const { data } = await supa.auth.getSession()
  const me = data.session?.user.id
  if (!me || recall(hidden(me)) || actingFor(window.location.search)) return
  const { data: profile } = await supa.from('profiles').select('role, employer, is_agency').eq('id', me).maybeSingle()
  if (profile?.role !== 'client' || profile.employer || profile.is_agency) return
  const box = document.createElement('div')
  box.id = 'sg-box'
  box.dataset.termScope = ''
  const landing = document.querySelector<HTMLElement>('.app-shell')?.dataset.landing
  $(landing ?? 'view-today')?.prepend(box)
  await guide.open(me)
}

function hide(): void {
  keep(hidden(guide.business), '1')
  $('sg-box')?.remove()
}

async function readSteps(business: string): Promise<Step[]> {
  const [settings, items, served, crew, accepted] = await Promise.all([
    readSettingsOf(business),
    supa.from('items').select('id, rate').eq('owner', business).limit(50).throwOnError(),
    customers.find(business, ['id', 'phone', 'mobile'], { text: '', most: 50 }),
    people.find(business, ['id'], { text: '', most: 5 }),
    hasView(MARKETPLACE) ? supa.rpc('marketplace_acceptance', { p_client: business }).throwOnError() : undefined,
  ])
  const steps = setupSteps({
    settings,
    items: items.data,
    customers: served,
    people: crew,
    acceptsJobs: accepted && Boolean(accepted.data?.id),
  })
  return steps.filter((step) => hasView(step.view))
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

void mount()
