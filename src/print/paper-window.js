// Runs in the window of a printed document, which outlives the page that opened it. The document doesn't wait for it.
document.addEventListener('error', ({ target }) => target instanceof HTMLImageElement && (target.hidden = true), true)
document.addEventListener('click', ({ target }) => target.closest('button') && print())

/** A word so long, without a hyphen to break at, would squeeze the other columns of its table to nothing. */
const LONG_WORD = /[^\s-]{24,}/

document.addEventListener('DOMContentLoaded', () => {
  for (const image of document.images) if (image.complete && !image.naturalWidth) image.hidden = true
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode
    if (!LONG_WORD.test(text.data) || !text.parentElement.closest('td, th')) continue
    // It goes on in the next line.
    text.parentElement.style.overflowWrap = 'anywhere'
  }
})
