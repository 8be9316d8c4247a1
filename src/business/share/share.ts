import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { $, randToken } from '../../core/page'
import { saveAlong } from '../../core/save-new'
import { toast } from '../../core/toast'
import { reloadShares, showShareDialog } from './dialog'
import { documentLink } from './link'

export interface ShareOptions {
  email?: string | null
  pay?: boolean
}

/** Documents that keep one token of their own. Every other kind gets a new one each time, held by the share record alone. */
const KEEPS_TOKEN: Record<string, 'estimates' | 'invoices'> = { estimate: 'estimates', invoice: 'invoices' }

/** Opens the dialog with the link under which a customer sees a document. */
export async function openShare(
  type: string,
  id: string,
  number?: string | null,
  customer?: string | null,
  options: ShareOptions = {},
): Promise<void> {
  const share = await makeShare(type, id, number, customer).catch(() => null)
  if (!share) return toast("Can't share right now.")
  const link = documentLink(type, share.token)
  const label = [type.charAt(0).toUpperCase() + type.slice(1), number].filter(Boolean).join(' ')
  const pay = Boolean(options.pay) && type === 'invoice'
  if (showShareDialog({ label, link, pay, type, id, ...share })) {
    fillEmail(type, id, share.token, options.email)
    reloadShares()
    return
  }
  await openDialog({
    title: '🔗 Share link',
    note: 'Copy this link to share.',
    fields: [{ name: 'link', label: 'Link', value: link }],
    okText: 'Done',
    cancelText: 'Close',
  })
}

/** The token that opens the document, and whose it is. Null when the customer could not open it. */
async function makeShare(type: string, id: string, number?: string | null, customer?: string | null) {
  const owner = window.__shareOwner || (await ownerOf(type, id))
  if (!owner) return null
  const table = KEEPS_TOKEN[type]
  const token = table ? await ownToken(table, id) : randToken()
  if (!token) return null
  const { error } = await saveAlong('document_shares', {
    id: uuid(),
    owner,
    doc_type: type,
    doc_id: id,
    doc_number: number || null,
    recipient_name: customer || null,
    share_token: token,
    created_by: window.__shareUser || null,
  })
  // Without a token of its own the document is found through this record alone.
  return error && !table ? null : { token, owner }
}

async function ownerOf(type: string, id: string): Promise<string | null> {
  const table = type === 'receipt' ? 'sales_receipts' : (KEEPS_TOKEN[type] ?? 'invoices')
  const { data } = await supa.from(table).select('owner').eq('id', id).single()
  return data?.owner ?? null
}

/** The document's token, made at its first share. Whoever shares it at the same moment gets the same one. */
export async function ownToken(table: 'estimates' | 'invoices', id: string): Promise<string | null> {
  const read = async () => {
    const { data, error } = await supa.from(table).select('share_token').eq('id', id).single()
    if (error) throw error
    return data.share_token
  }
  const existing = await read()
  if (existing) return existing
  const { error } = await supa.from(table).update({ share_token: randToken() }).eq('id', id).is('share_token', null)
  if (error) throw error
  return read()
}

/** Looks the customer's address up while the dialog is already open; what was typed meanwhile stays. */
async function fillEmail(type: string, id: string, token: string, known?: string | null): Promise<void> {
  const address = known || (await customerEmail(type, id).catch(() => null))
  const field = $<HTMLInputElement>('share-email')
  if (!address || !field || field.value || $('share-modal')?.dataset.token !== token) return
  field.value = address
  // Whoever is about to type there replaces it, and doesn't add to it.
  if (document.activeElement === field) field.select()
}

async function customerEmail(type: string, id: string): Promise<string | null> {
  const table = KEEPS_TOKEN[type]
  if (!table) return null
  const { data } = await supa.from(table).select('customer_email, customer_id').eq('id', id).single()
  const own = data?.customer_email?.trim()
  if (own || !data?.customer_id) return own || null
  const { data: customer } = await supa.from('customers').select('email').eq('id', data.customer_id).single()
  return customer?.email ?? null
}
