/** What the page knows of a business's settings. A missing field means its default. */
export function settingsOf(business: string) {
  window.__clientSettings ??= {}
  return (window.__clientSettings[business] ??= {})
}
