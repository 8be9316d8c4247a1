const FIGURES = '.cards > .tile > b, .figures > div > dd'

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
    const signs = [...row.querySelectorAll(FIGURES)].map(
      ({ firstChild }) => firstChild?.textContent?.trim().length ?? 0,
    )
    row.style.setProperty('--signs', String(Math.max(...signs)))
  }
}
