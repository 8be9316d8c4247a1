import { isSame } from '../../../core/changes'
import { supa } from '../../../core/client'
import { explain } from '../../../core/failure'
import { money } from '../../../core/format'
import type { Project } from '../project'

/** What "Save" writes over as a whole, and how somebody is told what stands there. */
const TOLD = {
  contract_value: (value: unknown) => `The contract value is ${money(Number(value))} now.`,
  notes: (text: unknown) => `The notes now say “${String(text ?? '—').replace(/\s+/g, ' ')}”.`,
}
type Whole = keyof typeof TOLD

/**
 * What somebody knows of each: what the field said when they began to type, what they were told since, and what they have sent, whether or
 * not an answer came. Anything else that is stored by now is somebody else's.
 */
const seen: Record<Whole, unknown[]> = { contract_value: [], notes: [] }

/** Another project may be open by the time of an answer. */
export const seenNow = () => ({ ...seen })

export function noteShown(field: string, project: Project): void {
  if (field in TOLD) seen[field as Whole] = [project[field as Whole]]
}

/** Whether others have changed the same as somebody who saves. Told once what stands there, they may write it over. */
export async function lookForOthers(
  id: string,
  changes: Partial<Project>,
  known: typeof seen,
): Promise<{ fault?: string; others?: string }> {
  const fields = (Object.keys(TOLD) as Whole[]).filter((field) => field in changes)
  if (!fields.length) return {}
  const { data, error } = await supa.from('jobs').select('contract_value, notes').eq('id', id).retry(false)
  if (error) return { fault: explain(error.message) }
  const [now] = data
  const isOthers = (field: Whole) => !known[field].some((one) => isSame(one, now![field]))
  for (const field of fields) known[field].push(changes[field])
  const written = now ? fields.filter(isOthers) : []
  if (!written.length) return {}
  for (const field of written) known[field].push(now![field])
  const lines = [
    'Not saved: somebody else has changed this meanwhile.',
    ...written.map((field) => TOLD[field](now![field])),
    'Press Save again to put yours in its place.',
  ]
  return { others: lines.join('\n') }
}
