import { html, type Markup } from './html'
import { pictured } from './label'
import { onlyLooks } from './looking'
import { showModal } from './modal'

export interface SheetAction {
  label: string
  run: () => unknown
  /** Takes something away. */
  danger?: boolean
  /** Begins a new group. */
  apart?: boolean
}

/** What only shows or prints the record, by the sign that it wears. The answers to a question wear none. */
export const onlyShows = (label: string) => /^(👁️|📄|🖨️|🕓|🕘|👤|📂|🧾 View|\p{L})/u.test(label)

/**
 * Offers what can be done with one record, from the foot of the screen; it closes before the chosen action runs.
 * What isn't offered may be left as `false`. What takes something away comes last. A title that is a text is what people
 * called the record; the page's own words come as markup.
 *
 *   openSheet(html`Invoice ${number}`, [
 *     { label: '💵 Record payment', run: () => recordPayment(invoice) },
 *     mayDelete && { label: '🗑️ Delete', run: () => remove(invoice), danger: true, apart: true },
 *   ])
 */
export function openSheet(
  title: string | Markup,
  actions: (SheetAction | false | null | undefined)[],
): HTMLDialogElement {
  const possible = actions.filter((action): action is SheetAction => Boolean(action))
  const offered = onlyLooks() ? possible.filter(({ label }) => onlyShows(label)) : possible
  const dialog = showModal(html`<section class="sheet">
    <header><h2${typeof title === 'string' && html` data-no-tr`}>${title}</h2><button type="button" class="btn bare" data-cancel><i data-ic=close></i>Close</button></header>
    ${offered.map(
      ({ label, danger, apart }, place) => html`${apart && html`<hr>`}
        <button type="button" class="${danger && 'danger'}" data-action="${place}">${pictured(label)}</button>`,
    )}
  </section>`)
  dialog.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>('[data-action]')
    if (!chosen) return
    dialog.close()
    offered[Number(chosen.dataset.action)]!.run()
  })
  return dialog
}

/** Opens what else can be done with the record `name`, beside the step that comes next. */
export const actionsButton = (name: string, act = 'actions') =>
  html`<button type="button" class="mini" data-do="${act}" aria-label="Actions for ${name}">Actions ▾</button>`

/**
 * The sheet as a view's `respond` wants it: it answers what the chosen action does, so that a record which that changed is
 * shown anew; nothing when it is closed without any.
 *
 *   respond: { actions: (id, { items }) => chooseAction('Core drill', [{ label: '✏️ Edit', run: () => edit(id, items) }]) }
 */
export function chooseAction(title: string | Markup, actions: Parameters<typeof openSheet>[1]): Promise<unknown> {
  return new Promise((answer) => {
    const chosen = actions.map((action) => action && { ...action, run: () => answer(action.run()) })
    openSheet(title, chosen).addEventListener('close', () => answer(undefined))
  })
}
