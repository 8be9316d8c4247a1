import { copyText } from '../core/copy'
import { openDialog } from '../core/dialog'
import { tab } from '../core/memory'
import { $ } from '../core/page'
import { TYPED, type Typed } from './new-release'

/** Forms fill themselves for a moment after they are shown. */
const FILLING = 8000

/**
 * Puts back what somebody had typed when the page moved to a new release. What has no open field any more is shown to them, so that
 * they can copy it.
 */
export async function putBack(): Promise<void> {
  const typed: Typed[] = JSON.parse(tab.recall(TYPED) ?? '[]')
  tab.forget(TYPED)
  const left = new Set(typed)
  const goOn = ({ target, isTrusted }: Event) => {
    if (isTrusted) for (const entry of typed) if (entry.id && entry.id === (target as Element).id) left.delete(entry)
  }
  document.addEventListener('input', goOn, true)
  const placed = new Set<Typed>()
  for (const end = performance.now() + FILLING; performance.now() < end; ) {
    for (const entry of left) if (put(entry)) placed.add(entry)
    await new Promise((done) => setTimeout(done, 200))
  }
  document.removeEventListener('input', goOn, true)
  const lost = [...left].filter((entry) => !placed.has(entry) && typeof entry.entry === 'string')
  if (!lost.length) return
  await openDialog({
    title: 'You were writing this',
    note: 'The page has moved to a new release of Wrenfold. Look in the list first whether this is saved already. If not, copy it and go on where you were.',
    fields: lost.map(({ label, entry }, at) => ({
      name: `typed-${at}`,
      label: label || 'Text',
      type: 'textarea',
      value: String(entry),
    })),
    okText: 'Copy all',
    cancelText: 'Close',
    save: async (fields) => {
      const isCopied = await copyText(Object.values(fields).join('\n'))
      return !isCopied && 'This browser lets no page copy. Mark the text and copy it by hand.'
    },
  })
}

/** Answers whether the field says now what was typed. */
function put({ id, entry }: Typed): boolean {
  const field = id ? $<HTMLInputElement>(id) : null
  if (!field?.checkVisibility() || field.disabled || field.closest('[aria-busy="true"]')) return false
  const says = typeof entry === 'boolean' ? 'checked' : 'value'
  if (field[says] === entry) return true
  Object.assign(field, { [says]: entry })
  for (const event of ['input', 'change']) field.dispatchEvent(new Event(event, { bubbles: true }))
  return field[says] === entry
}
