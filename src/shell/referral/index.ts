import type { Configuration } from '../../core/client'
import { tab } from '../../core/memory'
import { cleanCode, clickProcedure, codeInAddress } from './code'
import { clearCode, storeCode, storedCode, WINDOW_DAYS } from './store'

const WFRef = { get: storedCode, clear: clearCode, clean: cleanCode, WINDOW_DAYS }

declare global {
  interface Window {
    /** The referral code of this visitor. Pages of the public website have it, too. */
    WFRef?: typeof WFRef
  }
}

/** Keeps the code of the link that led here. The first one keeps the visitor for the whole window. */
function capture(): void {
  const code = codeInAddress(window.location.search)
  if (!code) return
  const held = storedCode()
  if (held && held !== code) return
  if (!held) storeCode(code)
  logClick(code).catch(() => {})
}

/** Counts the visit, once a tab. A plain request, because pages of the public website have no client for the backend. */
async function logClick(code: string): Promise<void> {
  const logged = `zb_ref_logged_${code}`
  if (tab.recall(logged)) return
  tab.keep(logged, '1')
  const { SUPABASE_URL: url, SUPABASE_ANON_KEY: key } = await configuration()
  if (!url || !key) return
  const { pathname } = window.location
  await fetch(`${url}/rest/v1/rpc/${clickProcedure(code)}`, {
    method: 'POST',
    keepalive: true,
    headers: { 'Content-Type': 'application/json', apikey: key, Authorization: `Bearer ${key}` },
    body: JSON.stringify({
      p_code: code,
      p_path: pathname.slice(0, 300),
      p_source: pathname.includes('/app/') ? 'app' : 'site',
    }),
  })
}

async function configuration(): Promise<Configuration> {
  if (!window.WRENFOLD_CONFIG) {
    const script = document.createElement('script')
    script.src = new URL(`${import.meta.env.BASE_URL}config.js`, import.meta.url).href
    await new Promise((done, fail) => {
      script.addEventListener('load', done)
      script.addEventListener('error', fail)
      document.head.append(script)
    })
  }
  return window.WRENFOLD_CONFIG ?? {}
}

window.WFRef = WFRef
capture()
