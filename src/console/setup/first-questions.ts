/*
 * Asks a new business for its industry, and for its name and place where they are missing, in one
 * dialog, and makes the open console follow the answers. showOnboarding builds the dialog and
 * leaves every choice to a single click listener, which calls finish. That one checks the place,
 * saves the settings and the name, and then updates the shared settings object, the industry pack
 * and the views before it closes the dialog. The console follows even if saving fails; the user is
 * told afterwards. Other code reaches the dialog through the namespace.
 */
import { ccyForCountry, countryOptions, normalizeCountry } from '../../business/locale/countries'
import provinces from '../../business/locale/provinces.html?raw'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { html, type Markup, safe } from '../../core/html'
import { showModal } from '../../core/modal'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { hearNews } from '../../core/up-to-date'
import { followIndustry } from '../apply-settings'
import { showIn } from '../company/profile'
import { nameBusiness } from '../greeting'
import { defaultPack, offeredPacks, setPack } from '../packs/active'
import { packNamed } from '../packs/industries'
import { packSummary } from '../packs/summary'
import { answerInTime } from '../reading'
import { saveSettings } from '../settings-row'

const UNSAVED = 'The console follows your answers for now, but they could not be saved, so you will be asked again'

/** What the dialog answers of somebody who wants to look around first. */
export const SKIPPED = 'skipped'

/**
 * Keyed by the code of the pack; card shows the text under the pack's name.
 */
const BLURBS: Record<string, string> = {
  gc: 'Builds & renovations you run end to end, with subs',
  trade: 'Plumbing, electrical, HVAC, roofing — service calls & installs',
  cleaning: 'Janitorial & cleaning crews on routes',
  landscaping: 'Lawn care, landscaping & grounds',
  homecare: 'In-home care & recurring field visits',
  security: 'Guards on posts, patrol routes & alarm response',
}

/**
 * Asks a new business what it does, and where it is as long as nobody said so. The open console follows the answer at
 * once: its words, views, forms, taxes and currency.
 */
function showOnboarding(business: string, profile?: { business?: string | null }): void {
  // A second call while the dialog is open must not put another one over it, and finish relies on
  // there being only one set of these ids.
  if ($('onb-overlay')) return
  const { country, province, city } = settingsOf(business)
  // One missing part is enough to ask for the whole place; a value of blanks counts as missing.
  const asksPlace = !country?.trim() || !province?.trim()
  const dialog = showModal(html`<section class="dlg first-questions">
    <h2>Welcome to Wrenfold</h2>
    <p class="note">Tell us what kind of business you run — we’ll set the app up to fit, using your industry’s words and the right tools.</p>
    <div class="field"${profile?.business?.trim() && html` hidden`}><label for="onb-biz">Business name</label>
      <input id="onb-biz" value="${profile?.business}" placeholder="Your business name" autocomplete="organization"></div>
    ${asksPlace && place(city)}
    ${industries()}
    <p class="msg" id="onb-msg" role="status"></p>
    <footer><button type="button" class="btn bare" id="onb-skip" data-onb-pack="${defaultPack()}">Skip for now</button></footer>
  </section>`)
  // The id is what the check at the top and the closing in finish look for.
  dialog.id = 'onb-overlay'
  // Has to wait until the dialog is in the page, because the country list is found by its id. A
  // country that nobody named yet starts as Canada.
  if (asksPlace) offerPlaces(normalizeCountry(country) || 'Canada')
  dialog.addEventListener('click', ({ target }) => {
    // A click may land on the emoji or the text inside a card, so the button is looked for from
    // there upwards. Clicks elsewhere in the dialog find none and do nothing.
    const choice = (target as Element).closest<HTMLElement>('[data-onb-pack]')
    if (!choice) return
    // Set before finish closes the dialog: closing without a value keeps this one, so whoever
    // waits for the dialog can tell a skip from a choice. Skipping still goes through finish, with
    // the default pack.
    dialog.returnValue = choice.id === 'onb-skip' ? SKIPPED : ''
    busy(dialog, () => finish(business, choice.dataset.onbPack!, asksPlace))
  })
}

function place(city?: string | null): Markup {
  return html`<div class="grid pairs">
    <div class="field all"><label for="onb-country">Country <small>(sets your invoice currency)</small></label><select id="onb-country"></select></div>
    <div class="field w2" id="onb-prov-wrap"><label for="onb-prov">Province <small>(sets up your sales tax)</small></label>
      <select id="onb-prov">${safe(provinces)}</select></div>
    <div class="field w2" id="onb-region-wrap"><label for="onb-region">State / region <small>(optional — used on your invoices)</small></label>
      <input id="onb-region" placeholder="e.g. Lagos, California, Bavaria"></div>
    <div class="field w2"><label for="onb-city">City <small>(appears on your invoices)</small></label>
      <input id="onb-city" value="${city}" placeholder="e.g. Vancouver"></div>
  </div>`
}

function offerPlaces(country: string): void {
  const picker = $<HTMLSelectElement>('onb-country')!
  picker.innerHTML = countryOptions(country).text
  // Another country that isn't listed mustn't turn into the first that is.
  if (picker.value !== country) picker.add(new Option(country, country, true, true))
  // Canada gets the list of provinces and other countries a free text for the region, never both.
  // A message about a missing province no longer fits after a change, so it is cleared.
  const follow = () => {
    $('onb-prov-wrap')!.hidden = picker.value !== 'Canada'
    $('onb-region-wrap')!.hidden = picker.value === 'Canada'
    say('onb-msg')
  }
  picker.addEventListener('change', follow)
  $('onb-prov')!.addEventListener('change', () => say('onb-msg'))
  // Filling the list from code fires no change event, so the first state has to be set by hand.
  follow()
}

function industries(): Markup {
  // With a single pack there is nothing to choose, so one button starts with it. It carries the
  // same attribute as the cards and is handled by the same listener.
  const packs = offeredPacks()
  if (packs.length === 1)
    return html`<button type="button" class="btn full" data-onb-pack="${packs[0]}">Get started →</button>`
  return html`<h3>Pick your industry</h3>
    <div class="industries">${packs.map(card)}</div>
    <details><summary>What each one changes</summary><dl>${packs.map(changes)}</dl></details>
    <p class="note">Pick the closest fit — it sets the wording and which sections you see, not what you can charge for. You can change it yourself later in Settings, so pick and carry on.</p>`
}

function card(code: string): Markup {
  const { emoji, name } = packNamed(code)!
  return html`<button type="button" class="onb-card" data-onb-pack="${code}">
    <b><span aria-hidden="true">${emoji}</span> ${name}</b> <span>${BLURBS[code]}</span>
  </button>`
}

const changes = (code: string) =>
  html`<dt>${packNamed(code)!.name}</dt>${facts(code).map((fact) => html`<dd>${fact}</dd>`)}`

/** What choosing an industry changes, in a few words. */
function facts(code: string): string[] {
  const { relabels, hides, roles, cats } = packSummary(code)
  const first = (list: string[], count: number, between: string) => list.slice(0, count).join(between)
  // Tells how many entries were left out, or nothing if all fit. Five hidden sections give "Hides
  // a, b, c +2", and five renamed words give "Renames: a · b +3 more".
  const more = (list: string[], count: number) => (list.length > count ? ` +${list.length - count}` : '')
  return [
    relabels.length
      ? `Renames: ${first(relabels, 2, ' · ')}${more(relabels, 2) && `${more(relabels, 2)} more`}`
      : 'Keeps the standard wording',
    hides.length ? `Hides ${first(hides, 3, ', ')}${more(hides, 3)}` : '',
    roles.length ? `Job roles: ${first(roles, 3, ', ')}${more(roles, 3)}` : '',
    cats ? `${cats} expense categories` : '',
  ].filter(Boolean)
}

async function finish(business: string, industry_pack: string, asksPlace: boolean): Promise<void> {
  say('onb-msg', 'Setting up your workspace…')
  // The name field is in the dialog even when it is hidden, so it can be read in either case.
  const name = entered('onb-biz')
  // The fields for the place exist only if it was asked for; reading them otherwise would fail on
  // a missing element.
  const where: Partial<ReturnType<typeof enteredPlace>> = asksPlace ? enteredPlace() : {}
  // Returns before anything is saved and leaves the dialog open, so the user can choose a province
  // and pick again. Other countries may leave the region empty.
  if (where.country === 'Canada' && !where.province) {
    $('onb-prov')!.focus()
    return say('onb-msg', 'Please choose your province — it sets up your GST/PST so your invoices are right.', 'err')
  }
  const { expenseCats: categories } = packNamed(industry_pack)!
  // Only what was answered gets a key. A pack without expense categories, or a place that wasn't
  // asked for, adds nothing, so what is stored for them is not overwritten. The categories are
  // copied, so later changes to the settings don't reach the pack's own list.
  const told = { industry_pack, ...where, ...(categories?.length && { expense_categories: [...categories] }) }
  const saved = await answerInTime(saveSettings(business, told))
  // The open console follows the answers also when they could not be kept.
  Object.assign(settingsOf(business), told)
  if (where.currency) showIn(where.currency, business)
  if (told.expense_categories) window.__reloadExpCats?.()
  // The name belongs to the profile and not to the settings row, so it is saved on its own and can
  // fail on its own. Without a name nothing is sent.
  const named = name
    ? await answerInTime(supa.from('profiles').update({ business: name }).eq('id', business))
    : undefined
  if (name) nameBusiness(name)
  // Its stored settings have followed, unless they had a name before.
  if (name && !named?.error) settingsOf(business).business_name ||= name
  // The pack is switched before followIndustry is awaited, and the dialog closes only after that,
  // so the user returns to a console that already fits.
  setPack(industry_pack)
  await followIndustry()
  $<HTMLDialogElement>('onb-overlay')!.close()
  WF.renderActionNeeded?.(business)
  // The steps that are left were read before.
  hearNews()
  // At most one message is shown. If both failed, it is the one about the settings, as that says
  // the questions will come again.
  if (saved.error) toast(`${UNSAVED}: ${explain(saved.error.message)}`)
  else if (named?.error) toast(`The name of your business could not be saved: ${explain(named.error.message)}`)
}

function enteredPlace() {
  const country = normalizeCountry(entered('onb-country'))
  // Both fields end up under the key province: British Columbia from the list or Bavaria from the
  // free text. The field that is hidden for the chosen country is not read.
  const province = entered(country === 'Canada' ? 'onb-prov' : 'onb-region')
  const city = entered('onb-city')
  // An empty province or city is left out instead of being sent as an empty text, so it can't
  // replace a stored one. The currency follows from the country alone.
  return { country, currency: ccyForCountry(country), ...(province && { province }), ...(city && { city }) }
}

const entered = (id: string) => $<HTMLInputElement>(id)!.value.trim()

declare module '../../core/namespace' {
  interface Namespace {
    /** Asks a new business for its industry and what else its console needs. */
    _showOnboarding?: typeof showOnboarding
  }
}
publish({ _showOnboarding: showOnboarding })
