import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { logAudit } from '../audit'
import { changeStatus } from './requests'

interface Named {
  id: string
  name: string | null
}

type Called = 'project' | 'visit'

/**
 * Archived work keeps its records; the crew no longer sees it, and what it was asked for by is settled. Answers whether it was
 * changed.
 */
export async function setActive({ id, name }: Named, active: boolean, called: Called): Promise<boolean> {
  const change = supa.from('jobs').update({ active }).eq('id', id)
  // A visit that the crew has finished meanwhile is to be billed.
  const write = called === 'visit' && !active ? change.is('work_done_at', null) : change
  const { data, error } = await write.select('id, source_quote_id')
  if (error) toast(`The ${called} wasn't changed: ${explain(error.message)}`)
  const isDone = !error && (await hasChanged({ data }))
  if (!isDone) return false
  void logAudit(called, active ? 'restored' : 'archived', id, name)
  const request = data[0]!.source_quote_id
  if (request) await changeStatus(request, active ? 'quoted' : 'closed')
  return true
}

/** Deletes work that nothing depends on. Answers whether it is gone. */
export async function deleteJob({ id, name }: Named, called: Called): Promise<boolean> {
  const sure = await openDialog({
    title: `Delete this ${called} permanently?`,
    note: `${name || (called === 'project' ? 'Project' : 'Visit')}\nThis can't be undone.`,
    okText: 'Delete',
    danger: true,
  })
  if (!sure) return false
  // The crew may have finished it while somebody was asked.
  const removal = supa.from('jobs').delete().eq('id', id)
  const write = called === 'visit' ? removal.or('work_done_at.is.null,active.is.false') : removal
  const { data, error } = await write.select('id, employer')
  if (error && /foreign key|violates|23503|still referenced/i.test(error.message)) {
    const kept = called === 'project' ? 'time entries logged' : 'hours, an invoice or other records'
    toast(
      `This ${called} has ${kept} against it, so it can't be deleted. Use Archive instead — it keeps the records but hides it from new clock-ins.`,
    )
    return false
  }
  if (error) toast(`Couldn't delete: ${explain(error.message)}`)
  const isGone = !error && (await hasChanged({ data }))
  if (isGone) void logAudit(called, 'deleted', id, name, null, data![0]!.employer)
  return isGone
}
