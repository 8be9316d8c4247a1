/**
 * Lets the app start without a network and receive pushes. Every page of the app calls it: push waits for
 * the registration, and a worker that is up to date changes nothing.
 */
export function registerServiceWorker(): void {
  if (!navigator.serviceWorker) return
  const register = () => void navigator.serviceWorker.register('/app/sw.js').catch(() => {})
  // What the worker fetches in advance must not slow down the first view.
  if (document.readyState === 'complete') register()
  else window.addEventListener('load', register, { once: true })
}
