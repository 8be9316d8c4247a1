import { customers } from '../business/customers/customers'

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
    const known = await customers.byId(
      blank.map((row) => row.customer_id),
      ['email'],
    )
    const emails = new Map(known.flatMap(({ id, email }) => (email?.trim() ? [[id, email.trim()]] : [])))
    for (const row of blank) row.customer_email = emails.get(row.customer_id!) ?? row.customer_email
  } catch {
    // Whoever writes to the customer is asked for the address.
  }
  return rows
}
