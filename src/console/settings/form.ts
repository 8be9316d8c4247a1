import { type SettingsRow, settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { whyUnsaved } from '../../core/failure'
import { sending } from '../../core/half-done'
import { $, say } from '../../core/page'
import { readSettings, saveSettings } from '../settings-row'

type Row = Partial<SettingsRow>
type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

export interface Setting {
  column: keyof SettingsRow
  /** The id of its field. */
  field: string
  /** Stands in the field while the business has decided nothing. */
  usual?: string | number | ((settings: Row) => string | number)
  /** What is stored for an entry. Texts lose the spaces around them, and an empty one is none. */
  stored?: (entered: string) => unknown
}

interface Options {
  form: string
  message: string
  settings: Setting[]
  /** What follows from the changed settings. It throws what is wrong with them. */
  complete?: (changed: Row, business: string) => Row | Promise<Row>
  /** Puts what was saved on the page and says so. */
  saved: (changed: Row, now: Row, business: string) => string
  /** What the backend's refusal means, where it needs words of its own. */
  refused?: (reason: string) => string
}

/**
 * A form that keeps some settings of a business. Only what somebody changed is sent: the rest may have changed elsewhere
 * since the form was filled, and numbers would be given out twice.
 */
export function settingsForm({ form, message, settings, complete, saved, refused }: Options) {
  /** What each field was filled with. */
  const shown = new Map<string, string>()
  let business = ''

  /** Shows what is known by now. What somebody has typed stays. */
  function fill(shownBusiness: string): void {
    business = shownBusiness
    const row = settingsOf(business)
    for (const { column, field, usual = '' } of settings) {
      const control = $<Control>(field)!
      if (shown.has(field) && textOf(control) !== shown.get(field)) continue
      put(control, row[column] ?? (typeof usual === 'function' ? usual(row) : usual))
      shown.set(field, textOf(control))
    }
  }

  async function save(): Promise<void> {
    say(message, 'Saving…')
    const areStored = sending($<HTMLFormElement>(form)!)
    const entered = new Map(settings.map(({ field }) => [field, textOf($<Control>(field)!)]))
    const changes = settings.filter(({ field }) => entered.get(field) !== shown.get(field))
    const changed: Row = Object.fromEntries(
      changes.map(({ column, field, stored = filled }) => [column, stored(entered.get(field)!)]),
    )
    try {
      Object.assign(changed, await complete?.(changed, business))
      const { error } = await saveSettings(business, { ...changed, updated_at: new Date().toISOString() })
      if (error) throw new Error(refused ? refused(error.message) : whyUnsaved('change', error))
    } catch (error) {
      return say(message, (error as Error).message, 'err')
    }
    areStored()
    for (const [field, text] of entered) shown.set(field, text)
    // Others may have saved something too, and the next numbers are the database's to tell.
    await readSettings(business)
    fill(business)
    say(message, saved(changed, settingsOf(business), business), 'ok')
  }

  function wire(): void {
    const element = $<HTMLFormElement>(form)!
    element.addEventListener('submit', (event) => {
      event.preventDefault()
      busy(element.querySelector('.btn'), save)
    })
  }

  return { wire, fill }
}

export const trimmed = (text: string) => text.trim()
const filled = (text: string) => text.trim() || null

function textOf(control: Control): string {
  return control.type === 'checkbox' ? String((control as HTMLInputElement).checked) : control.value
}

function put(control: Control, value: unknown): void {
  if (control.type === 'checkbox') {
    ;(control as HTMLInputElement).checked = value === true
    return
  }
  const text = String(value)
  // What is stored may be on no list, and must not turn into something else.
  if (control instanceof HTMLSelectElement && text && ![...control.options].some((option) => option.value === text)) {
    control.add(new Option(text))
  }
  control.value = text
}
