import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { saveNew } from '../core/save-new'
import { likeLiterally, withName } from './name-match'

/**
 * The id of the business's customer of that name, made when the name is new.
 * Without an answer the caller saves its document without the link.
 */
export async function custIdFor(owner: string | null | undefined, name: string | null | undefined) {
  const wanted = String(name ?? '').trim()
  if (!owner || !wanted) return null
  try {
    const found = await supa
      .from('customers')
      .select('id, name')
      .eq('owner', owner)
      .ilike('name', likeLiterally(wanted))
      .order('created_at')
    if (found.error) return null
    const match = withName(found.data, wanted)
    if (match) return match.id
    const made = await saveNew('customers', { id: uuid(), owner, name: wanted })
    return made.error ? null : made.id
  } catch {
    return null
  }
}

/** Keeps how a customer paid, to offer it first the next time. */
export async function rememberMethod(
  owner: string | null | undefined,
  name: string | null | undefined,
  method: string | null | undefined,
): Promise<void> {
  if (!owner || !name || !method) return
  try {
    await supa.from('customers').update({ payment_method: method }).eq('owner', owner).eq('name', name)
  } catch {
    // The payment itself is recorded elsewhere.
  }
}
