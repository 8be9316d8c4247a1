import type { PlatformSettings } from '../../business/platform-settings'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { whyUnsaved } from '../../core/failure'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { lazyView } from '../../core/views'

interface Declared {
  /** Its id without "-form", which its message line shares. */
  name: string
  /** What its fields show where nothing is stored. */
  usual?: PlatformSettings
  /** What is stored beyond the texts of its fields. It throws to say why nothing is. */
  also?: (entered: PlatformSettings) => PlatformSettings | Promise<PlatformSettings>
  filled?: (settings: PlatformSettings) => void
  saved?: (settings: PlatformSettings) => unknown
  done?: string
}

/** A form over some of the platform's settings: its fields are named as the columns that they hold. */
export function platformForm({ name, usual = {}, also, filled, saved, done = 'Saved ✓' }: Declared): void {
  const line = `${name}-msg`
  const form = $<HTMLFormElement>(`${name}-form`)
  /** What the fields said when they were filled. */
  let shown: Record<string, unknown> = {}
  lazyView(`${name}-form`, async () => {
    const { data, error } = await supa.from('app_settings').select('*').eq('id', 1).maybeSingle()
    // Saving an empty form would empty the settings.
    if (error)
      return say(line, "The settings could not be loaded, so they can't be changed now. Reload to try again.", 'err')
    const settings: Record<string, unknown> = { ...data }
    for (const field of fieldsOf(form!)) {
      const value = settings[field.name] ?? usual[field.name as keyof PlatformSettings]
      if (field.type === 'checkbox') (field as HTMLInputElement).checked = value === true
      else field.value = String(value ?? '')
    }
    // What is usual counts as entered as long as nothing is stored.
    const isStored = ([column]: [string, unknown]) => settings[column] != null || !(column in usual)
    shown = Object.fromEntries(Object.entries(textsOf(form!)).filter(isStored))
    filled?.(data ?? {})
    form!.querySelector('fieldset')!.disabled = false
  })
  // What was said of the last save doesn't hold for what is typed now.
  form?.addEventListener('input', () => say(line))
  form?.addEventListener('submit', (event) => {
    event.preventDefault()
    if (!hasGoodNumbers(form)) return
    void busy(form.querySelector<HTMLElement>('.btn'), async () => {
      say(line, 'Saving…')
      try {
        const entered: Record<string, unknown> = textsOf(form)
        const settings = { ...entered, ...(await also?.(entered)) }
        // The rest may have been changed elsewhere since the form was filled.
        const changed = Object.entries(settings).filter(
          ([column]) => !(column in entered) || entered[column] !== shown[column],
        )
        const row = { ...Object.fromEntries(changed), updated_at: new Date().toISOString() }
        const { error } = await supa.from('app_settings').upsert({ id: 1, ...row })
        if (error) return say(line, whyUnsaved('settings', error, 'Save'), 'err')
        shown = entered
        // Whoever needs them on this page reads them anew.
        window.__appSettings = null
        await saved?.(settings)
        say(line, done, 'ok')
      } catch (error) {
        say(line, (error as Error).message, 'err')
      }
    })
  })
}

function fieldsOf(form: HTMLFormElement): HTMLInputElement[] {
  return [...form.querySelectorAll<HTMLInputElement>('[name]')]
}

function textsOf(form: HTMLFormElement): PlatformSettings {
  return Object.fromEntries(
    fieldsOf(form).map(({ name, type, checked, value }) => [
      name,
      type === 'checkbox' ? checked : value.trim() || null,
    ]),
  )
}
