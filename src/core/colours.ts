/** The colour that a token comes to where an element stands: its value may be a formula that a canvas can't work out. */
export function colourAt(element: HTMLElement, token: string): string {
  element.style.color = `var(${token})`
  const { color } = getComputedStyle(element)
  element.style.color = ''
  return color
}

/** Calls whenever the theme or the brand's colour changes. */
export function onColourChange(repaint: () => void): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', repaint)
  new MutationObserver(repaint).observe(document.documentElement, { attributeFilter: ['data-theme', 'style'] })
}
