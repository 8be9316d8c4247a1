/*
 * Turns a list of shortages into draft purchase orders and shows what became of them. Shortages
 * that another place can cover are left out, and the rest are grouped by supplier. After one
 * confirmation each group goes through the same save that other callers can use for a single
 * order. The save's answer travels with its group into the closing dialog, so a failed order
 * appears beside the ones that worked. Nothing is mailed here: the dialog only offers mailto
 * links.
 */
import { actingPerson } from '../../business/audit'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { WF } from '../../core/namespace'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import type { Supplier } from './goods'
import type { Suggestion } from './shortages'

export interface Shortage extends Suggestion {
  unit: string | null
  /** Whom it is ordered from. */
  supplier: Supplier | undefined
}

interface Draft {
  supplier: Supplier | undefined
  items: Shortage[]
  /**
   * Null once the order is saved, otherwise the text that the closing dialog shows under this
   * supplier.
   */
  fault: string | null
}

type Wanted = Pick<Shortage, 'name' | 'unit'> & { quantity: number | null }

/** Puts a draft order into the office's queue. Answers what went wrong, or nothing. */
export async function sendDraft(business: string, items: Wanted[], supplier?: Supplier): Promise<string | null> {
  // The supplier is stored by name alone, or as null when there is none. Every item starts with a
  // null cost, and a null quantity is passed on as it is.
  const { error } = await saveNew('purchase_orders', {
    id: uuid(),
    employer: business,
    status: 'pending_office',
    created_by: actingPerson(),
    vendor: supplier?.name ?? null,
    items: items.map(({ name, unit, quantity }) => ({ name, unit, qty: quantity, cost: null })),
  })
  if (error) return explain(error.message ?? '')
  // Reached only after a successful save. It isn't awaited, so the answer doesn't wait for that
  // list, and the optional call does nothing where the function isn't defined.
  void WF.initTeamMaterials?.(business)
  return null
}

/** Gathers everything that has to be bought into one draft order a supplier. */
export async function orderAll(business: string, shortages: Shortage[]): Promise<void> {
  // A shortage with a `from` can be moved from another place, so only those without one are
  // bought.
  const bought = shortages.filter(({ from }) => !from)
  if (bought.length === 0) {
    return toast(
      'Nothing needs buying right now — every shortage can be covered by an internal transfer, or stock is above its reorder level.',
    )
  }
  const groups = new Map<Supplier | undefined, Shortage[]>()
  // The Map compares suppliers by object identity, so items share an order only if they hold the
  // very same object. Items without a supplier gather under the key undefined: three items with
  // suppliers A, A and none make two orders.
  for (const item of bought) groups.set(item.supplier, [...(groups.get(item.supplier) ?? []), item])
  const title =
    `Create ${groups.size} draft material order${groups.size > 1 ? 's' : ''} from ${bought.length} low ` +
    `item${bought.length > 1 ? 's' : ''}? They'll land in your Material orders queue for review — nothing is emailed automatically.`
  if (!(await openDialog({ title, okText: 'Continue' }))) return
  const drafts: Draft[] = []
  // Saved one after another. A fault is kept as text and doesn't stop the loop, so later suppliers
  // still get their order.
  for (const [supplier, items] of groups) {
    drafts.push({ supplier, items, fault: await sendDraft(business, items, supplier) })
  }
  showModal(html`<section class="dlg requisition">
    <h2>Requisition drafts created</h2>
    <p class="note">Each is a draft in your Material orders queue. Emailing a supplier opens your mail app — nothing sends on its own.</p>
    ${drafts.map(summary)}
    <footer><button type="button" class="btn" data-cancel>Close</button></footer>
  </section>`)
}

function summary({ supplier, items, fault }: Draft): Markup {
  // The same lines fill the visible list and the mail. A quantity of 5 with unit "box" ends in "×5
  // box", without a unit in "×5".
  const lines = items.map(({ name, quantity, unit }) => `${name} ×${quantity}${unit ? ` ${unit}` : ''}`)
  const mail = supplier?.email
    ? html`<a href="${mailTo(supplier, lines)}"><i data-ic=mail></i><span class="pic">✉️ </span>Email ${supplier.name}</a>`
    : html`<small>${supplier ? '— add an email to this supplier to send' : '— assign a supplier to these materials to email'}</small>`
  return html`<section>
    <h3>${supplier?.name ?? 'Unassigned (no supplier set)'} <small>· ${items.length} item${items.length > 1 && 's'}</small></h3>
    ${fault && html`<p class="msg err">Couldn’t create: ${fault}</p>`}
    ${mail}
    <pre>${lines.join('\n')}</pre>
  </section>`
}

function mailTo({ name, email, account_number }: Supplier, lines: string[]): string {
  // Spread into the body below, so without an account number the empty array adds not even a blank
  // line.
  const account = account_number ? ['', `Account #: ${account_number}`] : []
  const body = [`Hi ${name},`, '', 'Please quote/supply the following:', ...lines, ...account, '', 'Thanks.'].join('\n')
  // Encoding keeps line breaks, "&" and "?" in names from cutting the link short. The email is
  // present because `summary` calls this only for a supplier that has one.
  return `mailto:${encodeURIComponent(email!)}?subject=${encodeURIComponent('Material request')}&body=${encodeURIComponent(body)}`
}
