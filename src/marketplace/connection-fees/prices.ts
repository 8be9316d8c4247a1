/*
 * Shows the fee schedule that holds now and publishes the next version of it. The view fills the
 * form with the current values, so a new version starts from the old one. publishFees reads the
 * fields back by their ids, asks for confirmation when fees are enabled or an amount is above 0,
 * and sends everything to the server. After a success it empties the form and loads again, which
 * draws the new version into both the summary and the form.
 */
import { logAdmin } from '../../business/audit'
import { type ConnectionFees, isFree, readConnectionFees, type Tier } from '../../business/connection-fees'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { unsentIn } from '../../core/half-done'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { view } from '../../core/view'
import { dollars } from '../words'
import { tierRows } from './tiers'

/** The fees that hold now, and the form that publishes others. */
export const prices = view<ConnectionFees>({
  id: 'hoc-prices',
  ofRecord: true,
  unread: 'The fee schedule could not be loaded, so nothing can be published now.',
  read: readConnectionFees,
  draw(fees) {
    draw($('hoc-summary'), summary(fees))
    draw($('hoc-prices-list'), tierRows(fees.tiers))
    // Somebody may be writing the next ones while others are published.
    if (!unsentIn($('hoc-form')!).length) draw($('hoc-form'), fields(fees))
  },
  blank: () => $('hoc-summary')!.replaceChildren(),
  // Both handlers are set on the form itself and not on its fields, because draw replaces the
  // fields. Typing clears the outcome of the last attempt.
  wire() {
    onSubmit('hoc-form', publishFees)
    $('hoc-form')!.addEventListener('input', () => say('hoc-publish-msg'))
  },
})

function summary(fees: ConnectionFees): Markup {
  const { version, enabled, fee_cap, window_days, cooling_days, cashout_min, terms_version, note } = fees
  return html`<p>Version <b>${version}</b> · <span class="pill ${enabled ? 'paid' : 'draft'}">${enabled ? 'enabled' : 'disabled'}</span>
      · cap ${dollars(fee_cap)} · window ${window_days}d · cooling ${cooling_days}d · cash-out min ${dollars(cashout_min)} · terms ${terms_version}
      ${isFree(fees) && html` · <b>all amounts $0</b>`}</p>
    ${note && html`<p class="note">${note}</p>`}`
}

/**
 * All fields but the note start from the current schedule. The note is left empty because it
 * belongs to one version and shouldn't be carried over to the next.
 */
function fields(fees: ConnectionFees): Markup {
  // The name becomes part of the id by which publishFees reads the field, so the two have to
  // change together.
  const number = (name: string, label: string, value: number, more: Markup) =>
    html`<div class="field"><label for="hoc-${name}">${label}</label><input id="hoc-${name}" value="${value}" ${more} autocomplete="off"></div>`
  // No number type is set, so these stay text fields and accept an amount such as "12,50".
  const amount = html`inputmode="decimal" min="0"`
  // The list of names makes stringify write just these four properties of each tier, in this
  // order. Anything else a tier holds doesn't reach the form, and so isn't published again.
  const tiers = JSON.stringify(fees.tiers, ['min', 'max', 'fee', 'reward'], 1)
  return html`<div class="grid pairs" style="--cols:3">
      <div class="field all"><label for="hoc-tiers-json">Tiers (JSON)</label>
        <textarea id="hoc-tiers-json" class="code" rows="6" spellcheck="false">${tiers}</textarea></div>
      ${number('cap', 'Cap per job', fees.fee_cap, amount)}
      ${number('window', 'Window (days)', fees.window_days, html`inputmode="numeric" min="1"`)}
      ${number('cooling', 'Cooling (days)', fees.cooling_days, html`inputmode="numeric" min="0"`)}
      ${number('cashout', 'Cash-out minimum', fees.cashout_min, amount)}
      <div class="field"><label for="hoc-terms-version">Terms version</label><input id="hoc-terms-version" value="${fees.terms_version}" autocomplete="off"></div>
      <div class="field"><label for="hoc-note">Note</label><input id="hoc-note" placeholder="why this version" autocomplete="off"></div>
    </div>
    <p><label class="tick"><input type="checkbox" id="hoc-enabled"${fees.enabled && html` checked`}> Enabled (fees actually taken)</label></p>
    <button class="btn">Publish version</button>`
}

async function publishFees(): Promise<void> {
  const told = (text: string, kind?: 'ok' | 'err') => say('hoc-publish-msg', text, kind)
  told('')
  let tiers: Tier[]
  // This catches only text that isn't JSON. Valid JSON of another shape goes on to the server as
  // it is, which is why the check for amounts below can't rely on a list of tiers.
  try {
    tiers = JSON.parse(textIn('hoc-tiers-json'))
  } catch {
    return told('Tiers must be valid JSON.', 'err')
  }
  // Only what is left empty has a default: 0 means 0.
  const numberIn = (id: string, otherwise: number) => (textIn(id).trim() ? Number(textIn(id)) : otherwise)
  const p_enabled = $<HTMLInputElement>('hoc-enabled')!.checked
  const p_fee_cap = numberIn('hoc-cap', 0)
  // A cap above 0 is enough by itself. A tier may be null or lack an amount, and then it counts as
  // having none: [null] gives false, and a fee of 12.5 gives true.
  const hasMoney = p_fee_cap > 0 || (Array.isArray(tiers) && tiers.some((tier) => tier?.fee > 0 || tier?.reward > 0))
  // A version that is disabled and has only zero amounts goes out without the question. Declining
  // returns before anything is sent and leaves the form as it was.
  if ((p_enabled || hasMoney) && !(await isApproved(p_enabled))) return
  const { data: version, error } = await supa.rpc('admin_set_connection_fee_schedule', {
    p_enabled,
    p_tiers: tiers as never,
    p_fee_cap,
    p_window_days: numberIn('hoc-window', 90),
    p_cooling_days: numberIn('hoc-cooling', 14),
    p_cashout_min: numberIn('hoc-cashout', 25),
    p_terms_version: textIn('hoc-terms-version').trim() || 'v0-draft',
    p_note: textIn('hoc-note').trim() || (null as never),
  })
  // The fields keep their contents after an error, so it can be corrected and sent again.
  if (error) return told(`Couldn't publish: ${explain(error.message)}`, 'err')
  told(`Published version ${version}.`, 'ok')
  void logAdmin('connection_fee_schedule', 'platform', version, `v${version}`)
  // This has to come before the load. draw leaves a form with unsent input alone, so the values
  // just published would otherwise count as unfinished work and the old fields would stay.
  $('hoc-form')!.replaceChildren()
  await prices.load()
}

/**
 * When a version both enables fees and has amounts above 0, the note speaks of the enabling.
 */
const isApproved = (isEnabled: boolean) =>
  openDialog({
    title: 'Legal launch gate',
    note: `This version ${isEnabled ? 'ENABLES fees' : 'sets amounts above $0'}. Publish only if Canadian legal and accounting review has approved the contractor terms, homeowner reward terms, marketing language, privacy handling, tax treatment and refund treatment.`,
    okText: 'Yes, publish',
  })
