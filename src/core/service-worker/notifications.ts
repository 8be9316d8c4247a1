export interface Notice {
  title: string
  body: string
  tag?: string
  url: string
}

/** What a push says. Text that isn't the sender's format is shown as it came. */
export function noticeOf(text = ''): Notice {
  const { title, body, tag, url } = fieldsOf(text)
  return {
    title: String(title || 'Wrenfold'),
    body: String(body || ''),
    ...(tag ? { tag: String(tag) } : {}),
    url: String(url || './worker.html'),
  }
}

function fieldsOf(text: string): Record<string, unknown> {
  try {
    const message = JSON.parse(text)
    if (message && typeof message === 'object') return message
  } catch {
    // Plain text.
  }
  return { body: text }
}

/** The consoles and apps that have a bell, by their pages. On the others nobody follows what a notice is about. */
const WITH_BELL = [
  'admin',
  'affiliateagent',
  'agency',
  'books-app',
  'boss',
  'dashboard',
  'deliveries-office',
  'trade-app',
  'warehouse-app',
  'worker',
]

export function hasBell(url: string): boolean {
  const page = /\/app\/([\w-]+)\.html$/.exec(new URL(url).pathname)?.[1]
  return WITH_BELL.includes(page ?? '')
}
