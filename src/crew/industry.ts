import { supa } from '../core/client'
import { run } from '../shell/areas'
import type { EmployerSettings } from './context'

declare global {
  interface Window {
    /** The employer's settings as far as the crew may know them. */
    __empSet?: EmployerSettings
  }
}

/** Gives the page the words, views and brand of the employer's trade. One that fails leaves the others. */
export async function applyIndustry(settings: EmployerSettings | null, employer?: string | null): Promise<void> {
  window.__empSet = settings ?? {}
  if (settings) {
    await run('_setPack', settings.industry_pack)
    for (const step of ['_applyTerminology', '_applyPackNav'] as const) await run(step)
    document.dispatchEvent(new Event('wf:pack-ready'))
    await run('_applyTenantBrand', settings)
    if (!settings.brand_name && employer) await showReferrersBrand(employer)
  }
  await run('_applyTerminology')
  await run('_applyPackNav')
}

async function showReferrersBrand(employer: string): Promise<void> {
  const { data } = await supa.rpc('referrer_brand', { p_user: employer })
  const brand = Array.isArray(data) ? data[0] : data
  if (brand?.brand_name) await run('_applyTenantBrand', brand)
}
