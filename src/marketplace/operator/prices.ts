/*
 * Shows the price list in force and publishes the next version of it. `draw` fills a summary, the
 * rows and a form that starts from the current bands. Submitting runs `publishPrices`, which
 * parses the JSON, asks for approval where money is involved, and leaves the judgement of the
 * bands to the database. After a success the form is emptied and the view loaded again, so the new
 * version becomes the starting point for the next.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { unsentIn } from '../../core/half-done'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { view } from '../../core/view'
import { type Band, dollars, isFree, type Prices } from '../words'

/** What businesses pay to be put in touch with a homeowner, and the form that publishes another price list. */
export const prices = view<Prices | null>({
  id: 'mkt-prices',
  ofRecord: true,
  unread: 'The fee schedule could not be loaded, so nothing can be published now.',
  // The answer is null as long as no schedule is published, and the functions that draw have to
  // cope with that.
  async read() {
    const { data } = await supa.rpc('marketplace_fee_schedule').throwOnError()
    return data
  },
  draw(now) {
    draw($('mkt-prices-summary'), now ? summary(now) : html`<p>No schedule published.</p>`)
    draw(
      $('mkt-prices-list'),
      html`${now?.bands.map(({ label, fee }) => html`<tr><td>${label}</td><td class="num">${dollars(fee)}</td></tr>`)}`,
    )
    // Somebody may be writing the next ones while others are published.
    if (!unsentIn($('mkt-publish-form')!).length) draw($('mkt-publish-form'), fields(now))
  },
  blank: () => $('mkt-prices-summary')!.replaceChildren(),
  // Typing in the form clears the message of the last attempt, so an old error does not stand
  // beside corrected text.
  wire() {
    onSubmit('mkt-publish-form', publishPrices)
    $('mkt-publish-form')!.addEventListener('input', () => say('mkt-publish-msg'))
  },
})

function summary({ version, enabled, currency, terms_version, bands, note }: Prices): Markup {
  return html`<p>Version <b>${version}</b> · <span class="pill ${enabled ? 'paid' : 'draft'}">${enabled ? 'enabled' : 'disabled'}</span>
      · ${currency} · terms ${terms_version}${isFree(bands) && html` · <b>all amounts $0</b>`}</p>
    ${note && html`<p class="note" data-no-tr>${note}</p>`}`
}

/**
 * The list of keys given to `JSON.stringify` keeps other properties of a band out of the text, and
 * the 1 indents by one space. Without a schedule the text is `[]`. The note starts empty, because
 * it belongs to one version.
 */
function fields(now: Prices | null): Markup {
  return html`<div class="grid pairs" style="--cols:2">
      <div class="field all"><label for="mkt-bands-json">Bands (JSON: key, label, fee)</label>
        <textarea id="mkt-bands-json" class="code" rows="7" spellcheck="false">${JSON.stringify(now?.bands ?? [], ['key', 'label', 'fee'], 1)}</textarea></div>
      <div class="field"><label for="mkt-terms-version">Terms version</label><input id="mkt-terms-version" value="${now?.terms_version}" autocomplete="off"></div>
      <div class="field"><label for="mkt-note">Note</label><input id="mkt-note" placeholder="why this version" autocomplete="off"></div>
    </div>
    <p><label class="tick"><input type="checkbox" id="mkt-enabled"${now?.enabled && html` checked`}> Enabled (fees actually owed)</label></p>
    <button class="btn">Publish version</button>`
}

async function publishPrices(): Promise<void> {
  const told = (text: string, kind?: 'ok' | 'err') => say('mkt-publish-msg', text, kind)
  told('')
  let bands: Band[] | null
  try {
    // Parsing proves only that the text is JSON. It may be an object, a number or null, whatever
    // the declared type says.
    bands = JSON.parse(textIn('mkt-bands-json'))
  } catch {
    return told('Bands must be valid JSON.', 'err')
  }
  const p_enabled = $<HTMLInputElement>('mkt-enabled')!.checked
  // Hence the check for an array, and `?.` for an entry that is null. A fee of 25 or "25" counts
  // as money; 0, -25 or a missing fee does not.
  const hasMoney = Array.isArray(bands) && bands.some((band) => Number(band?.fee) > 0)
  // A disabled list without any amount above 0 is published without asking. Everything else needs
  // a yes first.
  if ((p_enabled || hasMoney) && !(await isApproved(p_enabled))) return
  const { data: version, error } = await supa.rpc('admin_set_marketplace_fee_schedule', {
    p_bands: bands as never,
    p_enabled,
    p_terms_version: textIn('mkt-terms-version').trim() || 'mkt-v0-draft',
    p_note: textIn('mkt-note').trim() || null,
    p_currency: 'CAD',
  })
  // The form is left as it is, so the operator can correct the text and submit again.
  if (error) return told(explain(error.message), 'err')
  told(`Published version ${version}.`, 'ok')
  void logAdmin(
    'marketplace_schedule_published',
    'marketplace_schedule',
    String(version),
    p_enabled ? 'enabled' : 'disabled',
  )
  // Empty the form before loading. `draw` fills it only when nothing unsent is in it, so the text
  // just published would otherwise count as unsent and stay.
  $('mkt-publish-form')!.replaceChildren()
  await prices.load()
}

const isApproved = (isEnabled: boolean) =>
  openDialog({
    title: 'Legal launch gate',
    note: `This version ${isEnabled ? 'ENABLES fees' : 'sets amounts above $0'}. Publish only if Canadian legal and accounting review has approved the contractor terms, consumer-facing wording, privacy handling, tax and refund treatment for marketplace connection fees.`,
    okText: 'Yes, publish',
  })
