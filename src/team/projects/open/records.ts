import { supa } from '../../../core/client'
import { openDialog } from '../../../core/dialog'
import { hasChanged } from '../../../core/has-changed'
import { pageAll } from '../../../core/reading'
import type { Database } from '../../../core/tables'
import { toast } from '../../../core/toast'

type Tables = Database['public']['Tables']
export type RecordOf<Name extends keyof Tables> = Tables[Name]['Row']

/** All records that a table holds of a project, the newest first. Whole ones may hold photos, which lists don't show. */
export function readOf<Name extends keyof Tables, Column extends keyof RecordOf<Name>>(
  table: Name,
  job: string,
  columns?: readonly Column[],
): Promise<Pick<RecordOf<Name>, Column>[]> {
  return pageAll((from, to) =>
    supa
      .from(table as 'submittals')
      .select((columns?.join() ?? '*') as '*')
      .eq('job_id', job)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  ) as Promise<Pick<RecordOf<Name>, Column>[]>
}

/** Does something with a record as it is stored now, such as printing it. One that is gone leaves the list. */
export function anew<Name extends keyof Tables>(table: Name, act: (record: RecordOf<Name>) => unknown) {
  return async ({ id }: { id: string }) => {
    const { data, error } = await supa
      .from(table as 'submittals')
      .select('*')
      .eq('id', id)
      .maybeSingle()
    if (error) throw new Error(error.message)
    if (data) return act(data as RecordOf<Name>)
    toast('Somebody has deleted this meanwhile.')
    return true
  }
}

/** Takes a record further from the state that the page shows. Somebody else may have done so before. */
export function step<Name extends 'permits' | 'punch_items' | 'purchase_orders' | 'submittals'>(
  table: Name,
  { id, status }: { id: string; status: string },
  changes: Partial<RecordOf<Name>>,
) {
  return supa
    .from(table as 'submittals')
    .update(changes as object)
    .eq('id', id)
    .eq('status', status)
    .select('id')
}

export function remove(table: keyof Tables, { id }: { id: string }): Promise<boolean> {
  return hasChanged(
    supa
      .from(table as 'submittals')
      .delete()
      .eq('id', id)
      .select('id'),
  )
}

/** The same for what would be missed: it asks first, and names the record. */
export function asksToDelete<Row extends { id: string }>(
  table: keyof Tables,
  what: string,
  nameOf: (record: Row) => string,
) {
  return async (record: Row) => {
    const question = { title: `Delete this ${what}?`, note: nameOf(record), okText: 'Delete', danger: true }
    return (await openDialog(question)) && remove(table, record)
  }
}
