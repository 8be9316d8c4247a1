import { deviceZone } from '../../business/calendar'
import { approvesTime } from '../../business/managing'
import { readSettingsOf } from '../../business/read-settings'
import { type SettingsRow, settingsOf, todayAt } from '../../business/settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { manager, refresh } from '../manager'

const box = (id: string) => $<HTMLInputElement>(id)!
const hoursIn = (id: string, usual: number) => Number(box(id).value) || usual

/** What each control saves: nothing but what it says, for a colleague may have changed the others since. */
const CONTROLS = {
  'auto-lunch': () =>
    saveRule('auto-lunch-msg', {
      auto_lunch: box('auto-lunch').checked,
      auto_lunch_threshold_min: 300,
      auto_lunch_deduct_min: 30,
    }),
  'ot-enabled': () => saveRule('ot-msg', { ot_enabled: box('ot-enabled').checked }),
  'ot-reg': () => saveRule('ot-msg', { ot_daily_reg: hoursIn('ot-reg', 8) }),
  'ot-double': () => saveRule('ot-msg', { ot_daily_double: hoursIn('ot-double', 12) }),
  'pay-zone': () => save('pay-zone-msg', { time_zone: box('pay-zone').value }),
  'labor-markup': () => save('labor-markup-msg', { default_labor_markup: markupIn(box('labor-markup')) }),
}

const markupIn = ({ value }: HTMLInputElement) => (Number(value) > 0 ? Number(value) : null)

/** The rules that say which hours are paid, and for how much. Those of lunch stand with the hours, the others with payroll. */
export function wireSettings(): void {
  for (const [id, change] of Object.entries(CONTROLS)) $(id)?.addEventListener('change', change)
}

/** Shows the rules as they are stored. Until they have been read none of them can be changed. */
export function drawSettings(): void {
  const rules = settingsOf(manager.business)
  tick('auto-lunch', rules.auto_lunch)
  tick('ot-enabled', rules.ot_enabled)
  fill('ot-reg', rules.ot_daily_reg || 8)
  fill('ot-double', rules.ot_daily_double || 12)
  fill('labor-markup', rules.default_labor_markup)
  drawZones(rules.time_zone || deviceZone())
  for (const id of Object.keys(CONTROLS)) {
    const control = $<HTMLInputElement>(id)
    if (control) control.disabled = !approvesTime()
  }
}

function drawZones(own: string): void {
  const select = $<HTMLSelectElement>('pay-zone')
  if (!select || select.value === own) return
  const zones = [...new Set([...Intl.supportedValuesOf('timeZone'), own])].sort()
  draw(select, html`${zones.map((zone) => html`<option value="${zone}">${zone.replaceAll('_', ' ')}</option>`)}`)
  select.value = own
}

function tick(id: string, on?: boolean | null): void {
  const control = $<HTMLInputElement>(id)
  if (control) control.checked = Boolean(on)
}

function fill(id: string, number?: number | null): void {
  const field = $<HTMLInputElement>(id)
  if (field) field.value = String(number ?? '')
}

/** What was worked before today keeps the rules of its time, unless somebody says that this one began earlier. */
async function saveRule(line: string, rules: Partial<SettingsRow>): Promise<void> {
  const { business } = manager
  if (!(await save(line, rules))) return
  say(line, html`Saved ✓ It holds from today on. <button type="button" class="mini">From another day…</button>`, 'ok')
  $(line)!
    .querySelector('button')!
    .addEventListener('click', () => chooseDay(line, business))
}

async function chooseDay(line: string, business: string): Promise<void> {
  const values = await openDialog({
    title: 'From which day on does this rule hold?',
    note: 'What was worked since then is worked out anew, also where it has been paid. What was worked before stays.',
    fields: [{ name: 'day', label: 'First day', type: 'date', value: todayAt(business), required: true }],
    okText: 'Save',
  })
  if (!values) return
  const { error } = await supa.rpc('date_pay_rules', { p_business: business, p_from: values.day })
  if (!error) await readSettingsOf(business, { anew: true })
  await refresh()
  answer(business, line, error, `Saved ✓ It holds from ${fmtDate(values.day)} on.`)
}

/** The changes that were made, one after the other: the last one stays. */
let saving: Promise<unknown> = Promise.resolve()

/** Pay is worked out by a rule once it is stored, never by one that was refused. Answers whether it is, and shown. */
async function save(line: string, rules: Partial<SettingsRow>): Promise<boolean> {
  const { business } = manager
  say(line, 'Saving…')
  const write = saving.then(() =>
    supa
      .from('client_settings')
      .upsert({ client_id: business, ...rules }, { onConflict: 'client_id' })
      .select('*')
      .single(),
  )
  saving = write
  const { data, error } = await write
  if (!error) Object.assign(settingsOf(business), data)
  // Another change is on its way, which the controls already show.
  if (saving !== write) return false
  await refresh()
  return answer(business, line, error, 'Saved ✓')
}

/** By now the page may show another client, whose rule this isn't. Answers whether it is stored, and shown. */
function answer(business: string, line: string, error: { message: string } | null, saved: string): boolean {
  const isShown = manager.business === business
  if (isShown) say(line, error ? explain(error.message) : saved, error ? 'err' : 'ok')
  else if (error) toast(explain(error.message))
  return isShown && !error
}
