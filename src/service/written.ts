import { changesTo } from '../core/changes'
import { explain } from '../core/failure'

interface Answer {
  data: { id: string }[] | null
  error: { message: string } | null
}

/** What kept a write from its record, for the dialog that asked for it; nothing when it is done. */
export async function faultOf(failed: string, write: PromiseLike<Answer>): Promise<string | null> {
  const { data, error } = await write
  if (error) return `${failed}: ${explain(error.message)}`
  return data?.length ? null : `${failed}: it has changed meanwhile, or you may only look at it here.`
}

/** Writes only what was changed in a form: somebody else may have changed the rest since it was opened. */
export async function saveChanges<Row extends object>(
  stored: Row,
  entered: Partial<Row>,
  write: (changes: Partial<Row>) => PromiseLike<Answer>,
): Promise<string | null> {
  const changes = changesTo(stored, entered)
  return Object.keys(changes).length ? faultOf("Couldn't save", write(changes)) : null
}
