/** Reads a panel again whenever somebody comes back to its view, and every so often while they look at it. */
export function followView(panel: HTMLElement, load: () => unknown, every?: number): void {
  const shown = panel.closest('.view')!
  const isSeen = () => shown.classList.contains('active') && document.visibilityState === 'visible'
  const look = () => void (isSeen() && load())
  let before = true
  new MutationObserver(() => {
    const active = shown.classList.contains('active')
    if (active && !before) look()
    before = active
  }).observe(shown, { attributeFilter: ['class'] })
  document.addEventListener('visibilitychange', look)
  if (every) setInterval(look, every)
}
