/*
 * Gets or makes the token of a customer's portal, builds the link from it and offers it for
 * sharing. The token is stored on the customer's row, so later calls find the same one.
 */
import { showShareDialog } from '../../business/share/dialog'
import { CLIENT_BASE, supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { randToken } from '../../core/page'
import { toast } from '../../core/toast'
import type { Customer } from './account'

/** Shows the link to a customer's own account, which is made once and then stays. */
export async function openPortalLink(customer: Customer | null): Promise<void> {
  // The token is kept on the row, so a customer without an id has nowhere to put it.
  if (!customer?.id) return toast('Save this customer first, then create a portal link.')
  const { id, name, email, owner } = customer
  try {
    customer.portal_token = await tokenOf(id)
  } catch (error) {
    return toast(`Couldn't create portal link: ${explain((error as Error).message)}`)
  }
  const link = `${CLIENT_BASE}/app/account.html?t=${customer.portal_token}`
  // When the share dialog answers falsy, a plain dialog shows the link for copying.
  if (showShareDialog({ label: `Account portal — ${name || 'customer'}`, link, token: '', email, owner })) return
  await openDialog({
    title: '🔗 Customer portal link',
    note: `Share this link with ${name || 'this customer'}.`,
    fields: [{ name: 'link', label: 'Link', value: link }],
    okText: 'Done',
    cancelText: 'Close',
  })
}

/** Whoever opens it at the same moment gets the same token. */
async function tokenOf(id: string): Promise<string> {
  const read = async () => {
    const { data, error } = await supa.from('customers').select('portal_token').eq('id', id).single()
    if (error) throw error
    return data.portal_token
  }
  const known = await read()
  if (known) return known
  // The null condition lets only the first writer through. A second one changes no row, and
  // reading again hands it the first one's token instead of its own.
  const made = supa.from('customers').update({ portal_token: randToken() }).eq('id', id).is('portal_token', null)
  const { error } = await made
  if (error) throw error
  const token = await read()
  // An update that row rights hold back changes nothing and reports no error, so a token still
  // missing is the only sign of it.
  if (!token) throw new Error("you don't have the right to do this.")
  return token
}
