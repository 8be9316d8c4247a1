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
  shown?: (settings: PlatformSettings) => void
  saved?: (settings: PlatformSettings) => unknown
  done?: string
}

/** A form over some of the platform's settings: its fields are named as the columns that they hold. */
export function platformForm({ name, usual = {}, also, shown, saved, done = 'Saved ✓' }: Declared): void {
  const line = `${name}-msg`
  const form = $<HTMLFormElement>(`${name}-form`)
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
    shown?.(data ?? {})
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
        const entered = textsOf(form)
        const settings = { ...entered, ...(await also?.(entered)), updated_at: new Date().toISOString() }
        const { error } = await supa.from('app_settings').upsert({ id: 1, ...settings })
        if (error) return say(line, whyUnsaved('settings', error, 'Save'), 'err')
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
