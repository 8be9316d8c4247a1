import { connect } from '../core/plain-client'

/** Offers the page in every language, and keeps the one that it is read in: letters to the customer follow it. */
export async function offerLanguages(): Promise<void> {
  await import('../shell/i18n')
  const shown = keepLanguage()
  window.addEventListener('wrenfold:langchange', () => {
    // Amounts and dates are written anew with the page, unless somebody has begun to answer it.
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
    if (keepLanguage() !== shown && fields.every((field) => field.value === field.defaultValue))
      window.location.reload()
  })
}

function keepLanguage(): string {
  const p_language = window.WrenfoldI18n!.getLang()
  const tok = new URLSearchParams(window.location.search).get('t')
  // The office looks at its customers' pages, too.
  const isOffice = Object.keys(localStorage).some((key) => /^sb-.*-auth-token$/.test(key))
  if (tok && !isOffice) void connect(window.WRENFOLD_CONFIG ?? {})?.rpc('page_read_in', { tok, p_language })
  return p_language
}
