import { connect } from '../core/plain-client'

/** Offers the page in every language, and keeps the one that it is read in: letters to the customer follow it. */
export async function offerLanguages(): Promise<void> {
  await import('../shell/i18n')
  keepLanguage()
  window.addEventListener('wrenfold:langchange', keepLanguage)
}

function keepLanguage(): void {
  const tok = new URLSearchParams(window.location.search).get('t')
  // The office looks at its customers' pages, too.
  const isOffice = Object.keys(localStorage).some((key) => /^sb-.*-auth-token$/.test(key))
  if (!tok || isOffice) return
  const p_language = window.WrenfoldI18n!.getLang()
  void connect(window.WRENFOLD_CONFIG ?? {})?.rpc('page_read_in', { tok, p_language })
}
