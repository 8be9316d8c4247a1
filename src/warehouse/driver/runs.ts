import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { markCurrent } from '../../shell/side-menu'
import { ACTIVE, advance, type Delivery, DONE } from '../deliveries/delivery'
import { proofCapture } from '../deliveries/proof'
import { applyPick, scanToPick, setPacked } from './picking'
import { leaveIfSuspended, refusal } from './refusal'
import { runCard, runView } from './views'

const NOTHING = {
  active: 'No runs assigned to you right now. Dispatch will assign your deliveries here.',
  done: 'Nothing delivered yet.',
}

let runs: Delivery[] = []
let tab: keyof typeof NOTHING = 'active'
let opened: Delivery | undefined
/** Why the runs couldn't be read the last time. */
let fault = ''

export function wireRuns(): void {
  $('dv-tabs')!.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest('button')
    if (!chosen) return
    tab = chosen.dataset.tab as typeof tab
    leaveRun()
  })
  $('dv-list')!.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest('button')
    if (pressed?.dataset.run) showRun(pressed.dataset.run)
    else if (pressed) busy(pressed, openRuns)
  })
  const detail = $('dv-detail')!
  detail.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('[data-do]')
    if (pressed && opened) void act(opened, pressed)
  })
  detail.addEventListener('change', ({ target }) => {
    const item = opened && itemAt(opened, target as Element)
    if (item) void setPacked(item, target as HTMLInputElement)
  })
  // The app stays open in a pocket all day, and dispatch goes on assigning runs.
  document.addEventListener('visibilitychange', () => {
    if (document.hidden || opened || $('dv-main')!.hidden) return
    void leaveIfSuspended()
    void openRuns()
  })
}

/** Reads the driver's runs and lists them. */
export async function openRuns(): Promise<void> {
  await readRuns()
  if (!opened) showList()
}

async function readRuns(): Promise<void> {
  const { data, error } = await supa.rpc('driver_my_deliveries')
  fault = error ? explain(error.message) : ''
  if (!error) runs = (data ?? []) as unknown as Delivery[]
}

function showList(): void {
  opened = undefined
  for (const button of $('dv-tabs')!.querySelectorAll('button')) markCurrent(button, button.dataset.tab === tab)
  $('dv-detail')!.hidden = true
  $('dv-list')!.hidden = false
  const shown = runs.filter(({ status }) => (tab === 'active' ? ACTIVE : DONE).includes(status))
  draw(
    $('dv-list'),
    html`${
      fault &&
      html`<p class="msg err">Your runs could not be loaded: ${fault}</p>
        <button type="button" class="btn quiet full">Try again</button>`
    }
    ${shown.length > 0 && html`<ul>${shown.map((run) => runCard(run, tab === 'active'))}</ul>`}
    ${!fault && !shown.length && html`<p class="panel">${NOTHING[tab]}</p>`}`,
  )
}

/** Back to the list, and to what the office has changed meanwhile. */
function leaveRun(): void {
  showList()
  void openRuns()
}

function showRun(id: string): void {
  opened = runs.find((run) => run.id === id)
  if (!opened) {
    showList()
    return
  }
  draw($('dv-detail'), runView(opened))
  $('dv-list')!.hidden = true
  $('dv-detail')!.hidden = false
  window.scrollTo(0, 0)
}

const itemAt = ({ items }: Delivery, place: Element) =>
  items.find(({ id }) => id === place.closest<HTMLElement>('[data-item]')?.dataset.item)

async function act(run: Delivery, pressed: HTMLElement): Promise<void> {
  const step = pressed.dataset.do!
  if (step === 'back') return leaveRun()
  if (step === 'scan') return scanToPick(run)
  if (step === 'more' || step === 'less') return applyPick(itemAt(run, pressed)!, step === 'more' ? 1 : -1)
  await busy(pressed, async () => {
    const taken = await (ENDINGS[step]?.(run) ?? takeStep(run, step))
    if (!taken) return
    await readRuns()
    if (!opened || fault) showList()
    else if (opened === run) showRun(run.id)
  })
}

async function takeStep({ id, source }: Delivery, status: string): Promise<boolean> {
  const title = `Dispatch now? This issues the listed stock out of ${source || 'the warehouse'}.`
  if (status === 'out_for_delivery' && !(await openDialog({ title, okText: 'Continue' }))) return false
  say('dv-msg', 'Working…')
  const refused = await advance(id, status)
  if (refused) say('dv-msg', `Couldn't update: ${refusal(refused)}`, 'err')
  return !refused
}

async function flagFail({ id }: Delivery): Promise<boolean> {
  const entered = await openDialog({
    title: 'What went wrong?',
    note: '(e.g. locked gates, site inaccessible, customer refused)',
    fields: [{ name: 'reason', label: 'Reason', type: 'textarea' }],
    okText: 'Flag fail',
    save: async ({ reason }) => {
      const { error } = await supa.rpc('mark_delivery_failed', { p_id: id, p_reason: reason.trim() || 'Failed' })
      return error && `Couldn't save: ${refusal(error.message)}`
    },
  })
  return entered !== null
}

const proveDelivery = (run: Delivery) => proofCapture(run, { signature: 'Customer signature', usual: 'photo' })

/** What ends a run at the door. All other steps are its next status. */
const ENDINGS: Record<string, (run: Delivery) => Promise<boolean>> = { deliver: proveDelivery, fail: flagFail }
