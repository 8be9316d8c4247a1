import { supa } from '../core/client'
import { today10 } from '../core/format'
import { pause } from '../core/pause'

/** Where the phone keeps the person's tasks. There is room for one copy of the photos in them, so all views share it. */
export const keptTasks = (person: string) => `wtasks_${person}`

/** What is kept with the person's jobs has a copy of its own, so that the jobs don't wait for it and have room. */
export const keptPapers = (person: string) => `papers_${person}`

/** Views that are filled together ask within so many milliseconds. */
const MOMENT = 40

interface Question {
  parts: Set<string>
  answer: Promise<Record<string, unknown>>
}

let open: Question | undefined

/**
 * What a view of the crew's app shows of the person, as the backend says it now. Whatever is asked for in the same moment
 * travels together, because on a phone each question costs more than its answer. A part that can't be read fails alone.
 */
export async function crewView<Data>(part: string): Promise<Data> {
  open ??= ask()
  const { parts, answer } = open
  parts.add(part)
  const data = (await answer)[part]
  if (data == null) throw new Error(`The ${part} could not be read.`)
  return data as Data
}

function ask(): Question {
  const parts = new Set<string>()
  const send = async () => {
    await pause(MOMENT)
    open = undefined
    const { data, error } = await supa.rpc('crew_views', { p_parts: [...parts], p_today: today10() }).retry(false)
    if (error) throw new Error(error.message)
    return data
  }
  return { parts, answer: send() }
}
