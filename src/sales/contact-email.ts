import { supa } from '../core/client'
import { portions } from '../core/reading'

interface Document {
  customer_id?: string | null
  customer_email?: string | null
}

/**
 * Fills the blank e-mail addresses of documents from their customers' records, for this page only.
 * Without an answer the documents stay as they are.
 */
export async function hydrateContactEmail<Row extends Document>(rows: Row[]): Promise<Row[]> {
  try {
    const blank = rows.filter((row) => row.customer_id && !row.customer_email?.trim())
    const ids = [...new Set(blank.map((row) => row.customer_id as string))]
    const emails = new Map((await Promise.all(portions(ids).map(readEmails))).flat())
    for (const row of blank) row.customer_email = emails.get(row.customer_id!) ?? row.customer_email
  } catch {
    // Whoever writes to the customer is asked for the address.
  }
  return rows
}

async function readEmails(ids: string[]): Promise<[id: string, email: string][]> {
  const { data } = await supa.from('customers').select('id, email').in('id', ids)
  return (data ?? []).flatMap(({ id, email }) => (email?.trim() ? [[id, email.trim()]] : []))
}
