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
