import {
  ccyForCountry,
  hasOneTax,
  isListed,
  localise,
  normalizeCountry,
  taxLabels,
} from '../../business/locale/countries'
import { mountAliasFill } from '../../business/messages'
import { salesTax } from '../../business/sales-tax'
import { type SettingsRow, settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { whyUnsaved } from '../../core/failure'
import { fieldInUse, sending, unsentIn } from '../../core/half-done'
import { draw, html } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { keepUpToDate } from '../../core/up-to-date'
import { whenShown } from '../../core/view'
import { run } from '../../shell/areas'
import { nameBusiness } from '../greeting'
import { readSettings, saveSettings } from '../settings-row'
import { profileOf, provinceIn, TEXTS } from './profile-row'
import { REGIONS, regionsOf } from './regions'

declare module '../../core/namespace' {
  interface Namespace {
    initClientSettings?: typeof initClientSettings
  }
}

const UNREADABLE = "Your company profile could not be loaded, so it can't be changed now. Reload to try again."
const CLOSED = 'The owner, admins and the bookkeeper keep the company profile.'

/** What the form was filled with. */
let shown: Partial<SettingsRow> = {}

const form = () => $<HTMLFormElement>('cset-form')!

/** Shows what the documents of a business say of it, to be changed. */
export async function initClientSettings({ id: business }: { id: string }): Promise<void> {
  const { data, error } = await readSettings(business)
  // Saving an empty form would empty the settings.
  if (error) return say('cset-msg', UNREADABLE, 'err')
  fill(data)
  if (WF.perm?.canMoney === false) return say('cset-msg', CLOSED)
  form().querySelector('fieldset')!.disabled = false
  if (form().dataset.wired) return
  form().dataset.wired = '1'
  field('country').addEventListener('input', followCountry)
  field('province').addEventListener('input', showUsualRates)
  form().addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form().querySelector('.btn'), () => save(business))
  })
  mountAliasFill('cset-email')
  // What others change shows, too, unless somebody is at it.
  const isHeld = () => unsentIn(form()).length > 0 || form().contains(fieldInUse())
  keepUpToDate({ place: form, again: () => isHeld() || fill(settingsOf(business)) })
}

function fill(settings: Partial<SettingsRow> | null): void {
  shown = { ...settings, country: settings?.country || 'Canada' }
  show(shown)
}

async function save(business: string): Promise<void> {
  const hasSecondRate = !hasOneTax(field('country').value)
  const profile = profileOf(Object.fromEntries(new FormData(form())), { hasSecondRate })
  // What the form shows of the rest may have changed meanwhile.
  const changed = Object.entries(profile).filter(([column, value]) => value !== shown[column as keyof typeof profile])
  const isMoved = profile.country !== shown.country
  const currency = isMoved ? currencyAfterMove(settingsOf(business).country, profile.country) : undefined
  say('cset-msg', 'Saving…')
  // Whatever is typed from now on stays.
  showNumbers(profile)
  const areStored = sending(form())
  const { error } = await saveSettings(business, {
    ...Object.fromEntries(changed),
    ...(currency && { currency }),
    updated_at: new Date().toISOString(),
  })
  if (error) return say('cset-msg', whyUnsaved('company profile', error, 'Save'), 'err')
  areStored()
  const isRenamed = profile.business_name !== shown.business_name
  Object.assign(shown, profile)
  const change = currency && ` Amounts are in ${currency} from now on; none was converted.`
  say('cset-msg', `Saved ✓${change ?? ''}`, 'ok')
  if (currency) showIn(currency, business)
  if (isRenamed && profile.business_name && WF.perm?.tier === 'owner') nameBusiness(profile.business_name)
  WF.renderActionNeeded?.(business)
}

/**
 * The currency of the country that a business moves to. One that stays keeps its own, which may be another's, and so does
 * one whose country nobody knows by that spelling.
 */
function currencyAfterMove(from: string | null | undefined, to: string | null): string | undefined {
  const [before, after] = [from, to].map((country) => normalizeCountry(country) || 'Canada')
  return before === after || !isListed(after!) ? undefined : ccyForCountry(after)
}

/** What stands on the overview and in the lists by now is drawn again. */
export function showIn(currency: string, business: string): void {
  localise({ ...settingsOf(business), currency })
  for (const figures of ['initOverviewCharts', 'clientInvoices', 'initExpensesClient'] as const) {
    run(figures, { id: business })
  }
  window.__reloadTeam?.()
}

function show(settings: Partial<SettingsRow>): void {
  for (const column of TEXTS) field(column).value = settings[column] ?? ''
  field('worker_can_invoice').checked = settings.worker_can_invoice === true
  const { report_show_travel: travel } = settings
  field('report_show_travel').value = travel == null ? '' : String(Number(travel))
  showNumbers(settings)
  followCountry()
}

function showNumbers(settings: Partial<SettingsRow>): void {
  for (const column of ['gst_rate', 'pst_rate', 'mileage_rate'] as const) {
    field(column).value = String(settings[column] ?? '')
  }
  // Nobody has set the 0 of a country with one tax, and in another the rate follows from the province again.
  if (hasOneTax(settings.country)) field('pst_rate').value = ''
}

/** For whoever sets it elsewhere on the page. */
export function showFirstRate(gst_rate: number | null): void {
  Object.assign(shown, { gst_rate })
  field('gst_rate').value = String(gst_rate ?? '')
}

/** For whoever moves the business to another country elsewhere on the page. */
export function showCountry(country: string): void {
  field('country').value = country
  followCountry()
}

/** Names the taxes as the country does and suggests its provinces. */
function followCountry(): void {
  const country = field('country').value
  const { one, two, help } = taxLabels(country)
  const second = field('pst_rate')
  field('gst_rate').labels![0]!.textContent = `${one} (%)`
  second.labels![0]!.textContent = `${two ?? ''} (%)`
  second.closest<HTMLElement>('.field')!.hidden = !two
  $('cset-tax-help')!.textContent = help
  suggest('cset-regions', regionsOf(country))
  suggest('cset-countries', Object.keys(REGIONS))
  showUsualRates()
}

/** What a rate is as long as its field stays empty. A province that nobody knows by that spelling has no second one. */
function showUsualRates(): void {
  const { gst, pst } = salesTax({ country: field('country').value, province: provinceIn(field('province').value) })
  field('gst_rate').placeholder = String(gst)
  field('pst_rate').placeholder = String(pst)
}

function suggest(list: string, names: string[]): void {
  draw($(list), html`${names.map((name) => html`<option>${name}</option>`)}`)
}

function field(column: string): HTMLInputElement {
  return form().elements.namedItem(column) as HTMLInputElement
}

whenShown('cset-form', (id) => initClientSettings({ id }))
publish({ initClientSettings })
