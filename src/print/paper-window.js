// Runs in the window of a printed document, which outlives the page that opened it.
document.addEventListener('error', ({ target }) => target instanceof HTMLImageElement && (target.hidden = true), true)
document.addEventListener('click', ({ target }) => target.closest('button') && print())
