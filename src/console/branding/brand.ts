import { platformBrand, showBrand } from '../../business/branding'
import { localise } from '../../business/locale/countries'
import { WF } from '../../core/namespace'
import { attempt } from '../../shell/attempt'

export interface TenantBrand {
  brand_name?: string | null
  brand_logo_url?: string | null
  brand_color?: string | null
  /** Left out, it stays as it is on the page; empty, it is that of the country. */
  currency?: string | null
  country?: string | null
  trade_mode?: string | null
  primary_trade?: string | null
}

declare global {
  interface Window {
    /** Whether the business runs one trade or coordinates several. */
    __tradeMode?: 'gc' | 'single'
    __primaryTrade?: string
  }
}

/** Gives the page a business's name, logo and colour in place of the platform's, and the currency and trade it works in. */
export function applyTenantBrand(brand?: TenantBrand | null): void {
  if (!brand) return
  attempt(() => wear(brand))
  // The platform's own may still be on its way, and would lie over it.
  platformBrand().then(() => wear(brand))
  if (brand.currency !== undefined) attempt(() => localise(brand))
  attempt(() => workIn(brand))
}

function wear({ brand_name, brand_logo_url, brand_color }: TenantBrand): void {
  showBrand(brand_name, brand_logo_url, brand_color, ['--teal', '--teal-dark', '--accent'])
}

function workIn({ trade_mode: mode, primary_trade: trade }: TenantBrand): void {
  if (mode === 'gc' || mode === 'single') window.__tradeMode = mode
  window.__primaryTrade = trade || window.__primaryTrade || ''
  const { _applyTradeMode: apply } = WF
  apply?.()
}
