import type { SettingsRow } from '../business/settings'
import { supa } from '../core/client'
import { toast } from '../core/toast'
import { applyHiddenModules } from '../core/views'
import { throughout } from '../core/whole-page'
import { run } from '../shell/areas'
import type { SettingsAnswer } from './settings-row'

declare global {
  interface Window {
    /** The menu entries that stay hidden whatever industry is chosen. */
    __hideBase?: string[]
  }
}

/** Gives the console the business's own views, wording and brand. Answers its settings, or nothing when they could not be read. */
export async function applySettings(
  business: string,
  answer: SettingsAnswer,
): Promise<Partial<SettingsRow> | undefined> {
  if (answer.error)
    toast('Your settings could not be loaded, so menus and names may look different. Reload to try again.')
  const settings: Partial<SettingsRow> = answer.data ?? {}

  await run('_setPack', settings.industry_pack)
  window.__hideBase = [...(settings.hidden_modules ?? [])]
  await followIndustry()
  if (answer.data) run('_applyTenantBrand', settings)
  if (answer.data && !settings.brand_name) showReferrersBrand(business)
  return answer.error ? undefined : settings
}

/** Fits menu, words and forms to the industry. What the business hid stays hidden. */
export async function followIndustry(): Promise<void> {
  applyHiddenModules([...(window.__hideBase ?? []), ...((await run('_packHide')) ?? [])])
  throughout(() => {
    run('_applyTerminology')
    run('_applyPackPresets')
  })
}

async function showReferrersBrand(business: string): Promise<void> {
  const { data } = await supa.rpc('referrer_brand', { p_user: business })
  const brand = Array.isArray(data) ? data[0] : data
  if (brand?.brand_name) run('_applyTenantBrand', brand)
}
