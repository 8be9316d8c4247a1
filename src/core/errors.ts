export interface ErrorEntry {
  t: string
  msg: string
  src: string
  url: string
}

declare global {
  interface Window {
    __diagRing?: ErrorEntry[]
    __diagWired?: boolean
  }
}

/** Keeps the page's last errors on the device, where support can read them. They are sent nowhere. */
export function keepErrors(): void {
  window.__diagRing ??= []
  if (window.__diagWired) return
  window.__diagWired = true
  window.addEventListener('error', (event) => recordDiag(event.message, event.filename, event.lineno))
  window.addEventListener('unhandledrejection', ({ reason }) => recordDiag(reason?.message ?? reason, 'promise'))
}

export function recordDiag(message: unknown, source?: string | null, line?: number | null): void {
  try {
    const ring = (window.__diagRing ??= [])
    ring.push({
      t: new Date().toISOString(),
      msg: String(message || 'error').slice(0, 300),
      src: source ? source.split('/').pop() + (line ? `:${line}` : '') : '',
      url: window.location.pathname,
    })
    ring.splice(0, ring.length - 30)
    sessionStorage.setItem('__wf_diag', JSON.stringify(ring))
  } catch {
    // An error about an error helps nobody.
  }
}

export function diag(): ErrorEntry[] {
  return [...(window.__diagRing ?? [])]
}
