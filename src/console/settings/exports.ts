/*
 * Turns the invoices, customers or expenses of a business into a CSV download. EXPORTS is keyed by
 * the id of the button that asks, and an entry brings the file name, the headings and the way to
 * read the rows. exportRecords reads everything before it makes the file, so a read that fails
 * halfway leaves no partial one behind.
 */
import { customers } from '../../business/customers/customers'
import { effStatus } from '../../business/owed'
import { supa } from '../../core/client'
import { type Cell, downloadCSV } from '../../core/lists/csv'
import { say } from '../../core/page'
import { pageAll } from '../../core/reading'

interface Export {
  file: string
  /**
   * Has to name the cells in the order in which read returns them: nothing else ties a heading to
   * its column.
   */
  head: string[]
  read(business: string): Promise<Cell[][]>
}

const EXPORTS: Record<string, Export> = {
  'exp-inv': {
    file: 'wrenfold-invoices.csv',
    head: ['Number', 'Customer', 'Issued', 'Due', 'Amount', 'Paid', 'Status'],
    async read(business) {
      // The id settles the order among invoices of the same day. Without it they could change
      // places between two pages, and one would come twice while another is left out.
      const rows = await pageAll((from, to) =>
        supa
          .from('invoices')
          .select('number, customer_name, issued_on, due_on, amount, amount_paid, status')
          .eq('owner', business)
          .order('issued_on', { ascending: false })
          .order('id')
          .range(from, to),
      )
      return rows.map((row) => [
        row.number,
        row.customer_name,
        row.issued_on,
        row.due_on,
        row.amount,
        row.amount_paid ?? 0,
        effStatus(row),
      ])
    },
  },
  'exp-cust': {
    file: 'wrenfold-customers.csv',
    head: ['Name', 'Email', 'Phone', 'City', 'Province'],
    async read(business) {
      const rows = await customers.all(business, ['name', 'email', 'phone', 'city', 'province'])
      return rows.map(({ name, email, phone, city, province }) => [name, email, phone, city, province])
    },
  },
  'exp-exp': {
    file: 'wrenfold-expenses.csv',
    head: ['Date', 'Vendor', 'Category', 'Amount', 'Note'],
    async read(business) {
      const rows = await pageAll((from, to) =>
        supa
          .from('expenses')
          .select('spent_on, vendor, category, amount, note, approved')
          .eq('client_id', business)
          .order('spent_on', { ascending: false })
          .order('id')
          .range(from, to),
      )
      return rows.map(({ spent_on, vendor, category, amount, note, approved }) => {
        // Only an explicit false marks the expense, null doesn't. With the note "fuel" the cell
        // reads "Pending approval — fuel", without a note just "Pending approval".
        const remark = approved === false ? ['Pending approval', note].filter(Boolean).join(' — ') : note
        return [spent_on, vendor, category, amount ?? 0, remark]
      })
    },
  },
}

/** Hands the business its own records as a file, by the button that asks for them. */
export async function exportRecords(business: string, button: string): Promise<void> {
  const { file, head, read } = EXPORTS[button]!
  say('data-msg', 'Preparing…')
  try {
    const rows = await read(business)
    if (!rows.length) return say('data-msg', 'Nothing to export yet.', 'err')
    downloadCSV(file, [head, ...rows])
    say('data-msg', `Exported ${rows.length} row${rows.length === 1 ? '' : 's'} ✓`, 'ok')
  } catch (error) {
    console.warn(error)
    say('data-msg', 'The export failed because your records could not be read. No file was made — try again.', 'err')
  }
}
