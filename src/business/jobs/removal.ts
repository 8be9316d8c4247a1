import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { logAudit } from '../audit'

interface Named {
  id: string
  name: string | null
}

type Called = 'project' | 'visit'

/** Archived work keeps its records; the crew no longer sees it. Answers whether it was changed. */
export async function setActive({ id, name }: Named, active: boolean, called: Called): Promise<boolean> {
  const { data, error } = await supa.from('jobs').update({ active }).eq('id', id).select('id')
  if (error) toast(`The ${called} wasn't changed: ${explain(error.message)}`)
  const isDone = !error && (await hasChanged({ data }))
  if (isDone) void logAudit(called, active ? 'restored' : 'archived', id, name)
  return isDone
}

/** Deletes work that nothing depends on. Answers whether it is gone. */
export async function deleteJob({ id, name }: Named, called: Called): Promise<boolean> {
  const sure = await openDialog({
    title: `Delete this ${called} permanently?`,
    note: `${name || (called === 'project' ? 'Project' : 'Visit')}. This can't be undone.`,
    okText: 'Delete',
    danger: true,
  })
  if (!sure) return false
  const { data, error } = await supa.from('jobs').delete().eq('id', id).select('id')
  if (error && /foreign key|violates|23503|still referenced/i.test(error.message)) {
    const kept = called === 'project' ? 'time entries logged' : 'hours, an invoice or other records'
    toast(
      `This ${called} has ${kept} against it, so it can't be deleted. Use Archive instead — it keeps the records but hides it from new clock-ins.`,
    )
    return false
  }
  if (error) toast(`Couldn't delete: ${explain(error.message)}`)
  const isGone = !error && (await hasChanged({ data }))
  if (isGone) void logAudit(called, 'deleted', id, name)
  return isGone
}
