import { run } from '../shell/areas'
import type { EmployerSettings, Facts } from './context'

declare global {
  interface Window {
    /** The employer's settings as far as the crew may know them. */
    __empSet?: EmployerSettings
  }
}

/** Gives the page the words, views and brand of the employer's trade. One that fails leaves the others. */
export async function applyIndustry({ settings, brand }: Facts): Promise<void> {
  window.__empSet = settings ?? {}
  if (settings) {
    await run('_setPack', settings.industry_pack)
    for (const step of ['_applyTerminology', '_applyPackNav'] as const) await run(step)
    document.dispatchEvent(new Event('wf:pack-ready'))
    await run('_applyTenantBrand', settings)
    if (!settings.brand_name && brand?.brand_name) await run('_applyTenantBrand', brand)
  }
  await run('_applyTerminology')
  await run('_applyPackNav')
}
