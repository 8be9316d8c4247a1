/*
 * Shows a dialog for the pay adjustments of one worker and stores them as one list in the worker's
 * profile. What is typed lives in the inputs: a click on add, remove or save first reads them back
 * into `lines`, and adding or removing then draws the rows anew from it. The list is fetched when
 * the dialog opens and again before it is written, so that a change made elsewhere in between is
 * noticed and not overwritten.
 */
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { isSame } from '../../core/changes'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { currencySign, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { amountIn } from '../../core/money'
import { WF } from '../../core/namespace'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'
import { toast } from '../../core/toast'
import { load, manager, nameOf } from '../manager'
import type { Ledger } from '../team'
import { allBalances } from './figures'
import { type Adjustment, adjustmentOf, netPay } from './net'
import { mayPay } from './rights'

const NONE = 'No adjustments — this worker is paid gross. Add vacation pay, dues, an advance recovery, a bonus…'

/** Opens what is added to and taken off a person's pay, as it is stored now. */
export async function _payAdjEditor(worker: string, ledger: Ledger): Promise<void> {
  if (!mayPay()) return toast('Only the firm owner or a manager can edit pay.')
  const stored = await readStored(worker)
  // Null means that the reading failed and a toast has told so. An empty list is no failure and
  // opens the dialog without lines.
  if (!stored) return
  // Searched among all balances, because `balances` leaves out whoever left with nothing owed.
  // Somebody missing from the ledger has no earnings here, and the dialog then shows no net.
  const earned = allBalances(ledger, settingsOf(manager.business)).find(({ person }) => person.id === worker)?.earned
  let lines = stored.map(adjustmentOf)
  const country = settingsOf(manager.business).country || 'Canada'
  const presets = WF.dedPresets?.(country) ?? []
  const dialog = showModal(html`<section class="dlg adjustments" id="__payadjmodal">
    <h2>${pictured(`⚙️ Pay adjustments — ${nameOf(worker)}`)}</h2>
    <p class="note">Gross → Net: <b>%</b> lines are a percent of gross; <b>flat ${currencySign().trim()}</b> lines are a fixed amount; Deduct reduces net. “Record payment” proposes the net of what is owed, and what was deducted counts as settled. These do <b>not</b> compute statutory tax (CPP/EI/income tax) — that stays with your accountant/payroll provider.</p>
    <div data-lines></div>
    <p class="note" data-net role="status"></p>
    <div class="acts"><button type="button" class="mini" data-add="">${pictured('＋ Add line')}</button></div>
    ${
      presets.length > 0 &&
      html`<div class="field"><span class="label">Quick-add ${country} deductions (you enter the % or amount):</span>
        <div class="acts">${presets.map((label) => html`<button type="button" class="mini" data-add="${label}">− ${label}</button>`)}</div></div>`
    }
    <footer><p class="msg" role="status"></p><button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn" data-save>Save adjustments</button></footer>
  </section>`)
  const list = dialog.querySelector<HTMLElement>('[data-lines]')!
  const message = dialog.querySelector('.msg')
  // Without lines the list holds just a note, which has no `.adjustment`, so this gives an empty
  // array.
  const read = () => [...list.querySelectorAll<HTMLElement>('.adjustment')].map(entered)
  const showNet = () => {
    // The limit depends on the kind, which can be switched at any time, so it is set again at each
    // input: 100 for a percentage, none for a flat amount.
    for (const row of list.querySelectorAll('.adjustment')) {
      const isShare = row.querySelector<HTMLSelectElement>('[name="kind"]')!.value === 'pct'
      row.querySelector<HTMLInputElement>('[name="value"]')!.max = isShare ? '100' : ''
    }
    // With 160 earned and a deduction of 5 percent this reads net 152. Where nothing was earned,
    // the line stays empty.
    const net = earned && html`Earned to date ${money(earned)} → net <b>${money(netPay(earned, read()))}</b>`
    draw(dialog.querySelector('[data-net]'), html`${net || ''}`)
  }
  // Rows get their place in `lines` as they are drawn, so each change in the number of lines has
  // to come through here, or a remove button would point at the wrong one.
  const show = () => {
    draw(list, lines.length ? html`${lines.map(lineMarkup)}` : html`<p class="note">${NONE}</p>`)
    showNet()
  }

  const save = async () => {
    // The inputs themselves are checked, since `entered` has already turned an amount it can't
    // read into 0.
    if (!hasGoodNumbers(list)) return
    // A line with neither label nor amount is dropped. One with a label alone stays, with the
    // value 0, and one with an amount alone is called “Adjustment”.
    const kept = lines
      .filter(({ label, value }) => label || value)
      .map((line) => ({ ...line, label: line.label || 'Adjustment' }))
    const now = await readStored(worker)
    if (!now) return
    // Saved again after a lost answer it is stored already.
    if (!isSame(now, stored) && !isSame(now, kept)) {
      return say(message, 'Somebody changed these adjustments meanwhile. Close this and open them again.', 'err')
    }
    // An update that matches no row is no error to the database. The ids asked for tell
    // `hasChanged` whether a row was written.
    const answer = await supa.from('profiles').update({ pay_adjustments: kept }).eq('id', worker).select('id')
    if (answer.error) return say(message, explain(answer.error.message), 'err')
    if (!(await hasChanged(answer))) return
    say(message, 'Saved ✓', 'ok')
    // The dialog stays for 600 ms so that the message can be seen, while the reload runs without
    // being waited for.
    setTimeout(() => dialog.close(), 600)
    void load()
  }

  list.addEventListener('input', showNet)
  dialog.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-add], [data-remove], [data-save]')
    if (!button) return
    const { add, remove } = button.dataset
    // This has to come before anything else: `show` draws from `lines`, and `save` stores it, so
    // what was typed since the last click would be lost.
    lines = read()
    if (button.matches('[data-save]')) return void busy(button, save)
    // “Add line” carries an empty `data-add`, which is still not undefined, and gives an addition.
    // A preset such as CPP gives a deduction with its label filled in.
    if (add !== undefined) lines.push({ label: add, kind: 'pct', sign: add ? -1 : 1, value: 0 })
    else lines.splice(Number(remove), 1)
    show()
    // The new line is the last one. The cursor goes to what is still to be filled in: the amount
    // of a preset, the label of an empty line. After a removal it goes to the first add button, as
    // the clicked one is gone.
    const added = add === undefined ? null : list.lastElementChild
    const next = added?.querySelector<HTMLElement>(add ? '[name="value"]' : '[name="label"]')
    ;(next ?? dialog.querySelector<HTMLElement>('[data-add]'))?.focus()
  })
  show()
}

/** The stored list, or null after saying that it can't be read: what isn't known isn't offered for saving. */
async function readStored(worker: string): Promise<Partial<Adjustment>[] | null> {
  // A worker without a profile row gives null and no error, and so an empty list, as does a stored
  // value that isn't an array.
  const { data, error } = await supa.from('profiles').select('pay_adjustments').eq('id', worker).maybeSingle()
  if (error) toast(`The pay adjustments could not be read: ${explain(error.message)}`)
  if (error) return null
  const list = data?.pay_adjustments as unknown
  return Array.isArray(list) ? list : []
}

/**
 * The counterpart of `lineMarkup`: it needs the four field names used there. A select gives text,
 * so the sign "-1" is made a number again.
 */
function entered(row: HTMLElement): Adjustment {
  const of = (name: string) => row.querySelector<HTMLInputElement>(`[name="${name}"]`)!.value.trim()
  return adjustmentOf({
    label: of('label'),
    kind: of('kind') as Adjustment['kind'],
    sign: Number(of('sign')) as Adjustment['sign'],
    value: amountIn(of('value')) ?? 0,
  })
}

function lineMarkup({ label, kind, sign, value }: Adjustment, place: number): Markup {
  const choice = (key: string | number, text: string, chosen: boolean) =>
    html`<option value="${key}"${chosen && html` selected`}>${text}</option>`
  return html`<div class="adjustment">
    <input name="label" aria-label="Label" placeholder="e.g. Vacation pay" value="${label}" autocomplete="off">
    <select name="sign" aria-label="Add or deduct">${choice(1, 'Add +', sign === 1)}${choice(-1, 'Deduct −', sign === -1)}</select>
    <input name="value" aria-label="Amount" inputmode="decimal" value="${value}">
    <select name="kind" aria-label="Kind">${choice('pct', '% of gross', kind === 'pct')}${choice('flat', `flat ${currencySign().trim()}`, kind === 'flat')}</select>
    <button type="button" class="mini danger icon-only" data-remove="${place}" title="Remove" aria-label="Remove"><i data-ic=trash></i></button>
  </div>`
}
