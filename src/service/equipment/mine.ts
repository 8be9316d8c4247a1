/*
 * Lists the equipment a crew member holds and what is free, and lets them take or return an item
 * by button or by scanning its code. The view hands the items it read both to the drawing and to
 * the handlers, so a press works on what was on screen. Taking and returning go through moved,
 * which sends the item's old status along with the new one. WF.worker has to be set before the
 * view is opened, because the person's ids and employer come from there.
 */
import { crewView } from '../../business/crew-views'
import { scanBarcode } from '../../core/device/barcode'
import { hydratePhotos } from '../../core/device/photos'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { card } from './card'
import { type Item, moved } from './item'

declare global {
  interface Window {
    __reloadEquipMine?: () => Promise<void>
  }
}

const me = () => WF.worker!.user.id

/** What the crew member holds, and what is free to take. */
const gear = view<Item[]>({
  id: 'view-my-gear',
  // The crew's app opens views for the person; this one shows what belongs to the employer.
  ofRecord: true,
  unread: 'The tools could not be loaded.',
  read: () => crewView('equipment'),
  draw: show,
  respond: {
    take: (id, items) => take(named(id, items)),
    return: (id, items) => giveBack(named(id, items)),
    scan: (_id, items) => scan(items),
  },
})

export const initEquipMine = async () => {
  const { employer } = WF.worker!.profile
  if (employer) return gear.open(employer)
  draw($('equip-mine-root'), html`<p class="note">Ask your employer to set up the equipment register.</p>`)
}
window.__reloadEquipMine = gear.load

const named = (id: string, items: Item[]) => items.find((item) => item.id === id)!
/**
 * Both conditions count: an item in maintenance appears in neither list, even if assigned_to still
 * names this person. Ownership is tested against the whole selves list, not just the id that me()
 * gives.
 */
const isMine = ({ status, assigned_to }: Item) => status === 'in_use' && WF.worker!.selves.includes(assigned_to ?? '')
const isFree = ({ status }: Item) => status === 'available'

function show(items: Item[]): void {
  const mine = items.filter(isMine)
  const free = items.filter(isFree)
  setBadge('badge-gear', mine.length)
  const held = (item: Item) =>
    card(
      item,
      [],
      html`<button type="button" class="btn quiet" data-do="return"><i data-ic=download></i>Return this</button>`,
    )
  const takeable = (item: Item) =>
    card(
      item,
      [item.location ? html`<i data-ic=location></i>${item.location}` : false],
      html`<button type="button" class="btn quiet" data-do="take"><i data-ic=upload></i>Take this</button>`,
    )
  const lists = $('gear-lists')!
  draw(
    lists,
    html`${section(`In my hands (${mine.length})`, mine.map(held), "You don't have any equipment checked out. Grab what you need below — it's logged to you.")}
      ${section(`Available to grab (${free.length})`, free.map(takeable), 'Nothing in the available pool right now.')}`,
  )
  // This comes after the draw because it works on the cards just put into the list, and it is not
  // awaited, so the list shows without waiting for photos.
  void hydratePhotos(lists)
}

function section(title: string, cards: Markup[], empty: string): Markup {
  return html`<section class="panel"><h2>${title}</h2>
    ${cards.length ? html`<ul class="assets">${cards}</ul>` : html`<p class="note">${empty}</p>`}</section>`
}

const take = (item: Item) => moved(item, { action: 'checkout', status: 'in_use', worker: me() }, "Couldn't take it")
const giveBack = (item: Item) => moved(item, { action: 'checkin', status: 'available' }, "Couldn't return it")

/** The code on a tool takes it, or returns it when the person holds it. */
async function scan(items: Item[]): Promise<boolean> {
  const code = (await scanBarcode())?.trim().toLowerCase()
  // Without this stop a scan that gives nothing would leave code undefined, which equals the
  // undefined of an item with no identifier, and such an item could be taken.
  if (!code) return false
  // Both sides are trimmed and lowercased, so a scanned "AB-12 " finds an item entered as "ab-12".
  const found = items.filter(({ identifier }) => identifier?.trim().toLowerCase() === code)
  // Several may carry one code: whoever has one of them returns that.
  const item = found.find(isMine) ?? found.find(isFree) ?? found[0]
  if (item && isMine(item)) return giveBack(item)
  if (item && isFree(item)) return take(item)
  toast(item ? `${item.name} isn't free: somebody has it, or it is out of service.` : 'No tool carries this code.')
  return false
}
