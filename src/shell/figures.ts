const FIGURES = '.cards > .tile > b, .figures > div > dd'
/** As in "32.00 / 4.75 / 1.08". They are fitted by themselves: no amount beside them becomes small for it. */
const SEVERAL = / [/·] /

/**
 * Tells the styles how many signs the longest figure of a row has, so that all of it fits: an amount that is cut off reads
 * as another, and many currencies count in millions.
 */
export function keepFiguresWhole(): void {
  countSigns(document.querySelectorAll(FIGURES))
  new MutationObserver((changes) => {
    for (const { target, addedNodes } of changes) {
      const figure = (target as Element).closest(FIGURES)
      if (figure) countSigns([figure])
      else for (const node of addedNodes) if (node instanceof Element) countSigns(node.querySelectorAll(FIGURES))
    }
  }).observe(document.body, { childList: true, subtree: true })
}

function countSigns(figures: Iterable<Element>): void {
  const rows = new Set([...figures].map((figure) => figure.parentElement!.parentElement!))
  for (const row of rows) {
    let most = 0
    for (const { firstChild, parentElement } of row.querySelectorAll(FIGURES)) {
      const text = firstChild?.textContent?.trim() ?? ''
      const several = SEVERAL.test(text)
      parentElement!.style.setProperty('--signs', several ? String(text.length) : '')
      if (!several) most = Math.max(most, text.length)
    }
    row.style.setProperty('--signs', String(most))
  }
}
