/*
 * Keeps the driver's runs on the page and turns presses into backend calls. The view holds the
 * loaded deliveries, while tab and opened say which part of them draw shows: the list under a tab,
 * or one run. The names under respond match the data-do of the drawn buttons. Counts and ticks
 * change the loaded items in place, whereas steps, drop-offs and failures go through settle, which
 * reads the runs again after a success.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { type View, view } from '../../core/view'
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

let tab: keyof typeof NOTHING = 'active'
/** The run that shows in place of the list. */
let opened = ''

const find = (all: Delivery[], id: string) => all.find((run) => run.id === id)!
const itemOf = (all: Delivery[], id: string) => all.flatMap(({ items }) => items).find((item) => item.id === id)!

/** The runs of the signed-in driver. */
export const runs: View<Delivery[]> = view<Delivery[]>({
  id: 'dv-runs',
  unread: 'Your runs could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('driver_my_deliveries')
    // The call hands its error back instead of throwing, so it is thrown here for the view to
    // notice that the read failed.
    if (error) throw new Error(error.message)
    return data
  },
  draw(all) {
    // An opened run that is no longer in the answer, say because it went to another driver, isn't
    // found, and the list shows instead.
    const run = all.find(({ id }) => id === opened)
    const [list, detail] = [$('dv-list')!, $('dv-detail')!]
    list.hidden = Boolean(run)
    detail.hidden = !run
    // Buttons such as scan and step have no data-id of their own. The run's id stands on this
    // element around them, while the lines that can still be picked carry their item's id.
    detail.dataset.id = opened
    if (run) draw(detail, runView(run))
    else drawList(all)
  },
  blank: () => $('dv-list')!.replaceChildren(),
  respond: {
    open(id) {
      opened = id
      runs.redraw()
      window.scrollTo(0, 0)
    },
    back: leaveRun,
    scan: (id, all) => scanToPick(find(all, id)),
    // Every press counts, also while the one before is on its way.
    more: (id, all) => void applyPick(itemOf(all, id), 1),
    less: (id, all) => void applyPick(itemOf(all, id), -1),
    pack: (id, all, tick) => setPacked(itemOf(all, id), tick as HTMLInputElement),
    step: (id, all, { dataset }) => settle(takeStep(find(all, id), dataset.to!)),
    deliver: (id, all) => settle(proofCapture(find(all, id), { signature: 'Customer signature', usual: 'photo' })),
    fail: (id, all) => settle(flagFail(find(all, id))),
  },
  wire() {
    $('dv-tabs')!.addEventListener('click', ({ target }) => {
      const chosen = (target as Element).closest('button')
      if (!chosen) return
      tab = chosen.dataset.tab as typeof tab
      leaveRun()
    })
    // The app stays open in a pocket all day, and dispatch goes on assigning runs.
    document.addEventListener('visibilitychange', () => {
      // The event also fires when the page is hidden. An open run is left alone, so that its
      // message and fields aren't redrawn under the driver's hands, and before sign-in there is
      // nothing to read.
      if (document.hidden || opened || $('dv-main')!.hidden) return
      void leaveIfSuspended()
      void runs.load()
    })
  },
})

function drawList(all: Delivery[]): void {
  for (const button of $('dv-tabs')!.querySelectorAll('button')) markCurrent(button, button.dataset.tab === tab)
  const shown = all.filter(({ status }) => (tab === 'active' ? ACTIVE : DONE).includes(status))
  const cards = html`<ul>${shown.map((run) => runCard(run, tab === 'active'))}</ul>`
  draw($('dv-list'), shown.length ? cards : html`<p class="panel">${NOTHING[tab]}</p>`)
}

/** Back to the list, and to what the office has changed meanwhile. */
function leaveRun(): void {
  opened = ''
  runs.redraw()
  void runs.load()
}

/** Shows a run as it stands after a step. What can't be read now is best tried again from the list. */
async function settle(step: Promise<boolean>): Promise<void> {
  // False stands for cancelled as well as refused. Nothing is redrawn then, so a refusal stays
  // readable in the run's message line.
  if (!(await step)) return
  // The same array after loading is taken to mean that nothing new was read. The open run would
  // still offer the step just taken, so the list shows instead.
  const before = runs.data
  await runs.load()
  if (runs.data !== before) return
  opened = ''
  runs.redraw()
}

async function takeStep({ id, ref, source }: Delivery, status: string): Promise<boolean> {
  // Only dispatch asks first, because the counts are fixed from then on. Cancelling counts as no
  // step taken.
  if (status === 'out_for_delivery') {
    const title = `Dispatch now? This issues the listed stock out of ${source || 'the warehouse'}.`
    const note = `The counts of ${ref} can't be changed after that.`
    if (!(await openDialog({ title, note, okText: 'Continue' }))) return false
  }
  say('dv-msg', 'Working…')
  const refused = await advance(id, status)
  if (refused) say('dv-msg', `Couldn't update: ${refusal(refused)}`, 'err')
  return !refused
}

async function flagFail({ id, ref }: Delivery): Promise<boolean> {
  const entered = await openDialog({
    title: 'What went wrong? (e.g. locked gates, site inaccessible, customer refused)',
    note: `Delivery ${ref}`,
    fields: [{ name: 'reason', label: 'Reason', type: 'textarea' }],
    okText: 'Flag fail',
    danger: true,
    // Gives null once the failure is stored, and otherwise the text of what went wrong. A reason
    // of nothing but spaces is stored as "Failed".
    save: async ({ reason }) => {
      const { error } = await supa.rpc('mark_delivery_failed', { p_id: id, p_reason: reason.trim() || 'Failed' })
      return error && `Couldn't save: ${refusal(error.message)}`
    },
  })
  return entered !== null
}
