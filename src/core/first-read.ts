declare global {
  interface Window {
    /** What the page's head has asked already, by ask-first.js. */
    firstRead?: { address: string; body: string; headers: Record<string, string>; answer: Promise<Response> }
  }
}

/** Sends a request, unless the page's head has sent the same one for the same person and business: then that is its answer. */
export const sendOnce: typeof fetch = async (input, init) => {
  const { firstRead } = window
  if (firstRead?.address !== input) return fetch(input, init)
  delete window.firstRead
  const headers = new Headers(init?.headers)
  const isSame = ['authorization', 'x-wf-as'].every((name) => headers.get(name) === (firstRead.headers[name] ?? null))
  return isSame && init?.body === firstRead.body ? firstRead.answer : fetch(input, init)
}
