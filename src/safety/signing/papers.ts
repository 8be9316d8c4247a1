import { crewView } from '../../business/crew-views'
import { supa } from '../../core/client'
import { WF } from '../../core/namespace'
import { pause } from '../../core/pause'
import { pageAll, portions } from '../../core/reading'
import { keepRead, lastRead, mergeQueuedAcks, readOrRecall } from '../../core/sync/reads'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Talk = Tables['safety_items']['Row']
export type Assessment = Tables['flha']['Row']
export type Ack = Partial<Tables['safety_ack']['Row'] & Tables['flha_ack']['Row']> & { worker: string }

/** Where the two kinds of papers and the signatures under them are kept. */
export const KINDS = {
  talk: { table: 'safety_items', signed: 'safety_ack', column: 'safety_item' },
  assessment: { table: 'flha', signed: 'flha_ack', column: 'flha_id' },
} as const
export type Kind = keyof typeof KINDS

/** What has to be signed, as a crew member's phone knows it. */
export interface Papers<Paper> {
  papers: Paper[]
  acks: Ack[]
  crews: Crews
}

/** Who works on the jobs that the person leads. */
export interface Crews {
  places: { job_id: string; worker: string; signs?: boolean }[]
  people: { id: string; full_name: string | null; business: string | null; trade: string | null }[]
  /** Without it nobody can say who still has to sign. */
  known: boolean
}

/** Whoever has just signed waits for it, and what the phone knows will do. */
const PATIENCE = 6000

/** The papers with the signatures under them, those that still wait on the phone included. `key` names the phone's copy. */
export async function readPapers<Paper>(kind: Kind, key: string): Promise<Papers<Paper>> {
  let asked: Promise<Pick<Papers<Paper>, 'papers' | 'acks'>> | undefined
  const ask = () => (asked ??= crewView(`${kind}s`))
  const [papers, acks, crews] = await Promise.all([
    known(key, async () => (await ask()).papers),
    known(acksKey(kind), async () => (await ask()).acks),
    readCrews(),
  ])
  return { papers, acks: await mergeQueuedAcks(acks, KINDS[kind].signed), crews }
}

const acksKey = (kind: Kind) => `${KINDS[kind].signed}_${WF.worker!.user.id}`

/** Notes what the backend has just taken: the next read may fail. What waits on the phone is known anyway. */
export async function keepAck(kind: Kind, ack: Ack): Promise<void> {
  const { signed, column } = KINDS[kind]
  const waiting = await mergeQueuedAcks<Ack>([], signed)
  if (waiting.some((write) => write[column] === ack[column])) return
  keepRead(acksKey(kind), [...(lastRead(acksKey(kind)) ?? []), ack])
}

/** Who has got how far with some papers. Without the drawings, which come with the paper that is opened. */
export async function readAcks(kind: Kind, papers: { id: string }[]): Promise<Ack[]> {
  const { signed, column } = KINDS[kind]
  const read = (ids: string[]) =>
    pageAll<Ack>(
      (from, to) =>
        supa
          .from(signed as 'safety_ack')
          .select(`${column}, worker, read_at, signed_at` as '*')
          .in(column as 'safety_item', ids)
          .order(column as 'safety_item')
          .order('worker')
          .range(from, to) as PromiseLike<{ data: Ack[] | null; error: null }>,
    )
  return (await Promise.all(portions(papers.map(({ id }) => id)).map(read))).flat()
}

async function readCrews(): Promise<Crews> {
  const { user, ledJobs } = WF.worker!
  if (!ledJobs.length) return { places: [], people: [], known: true }
  try {
    return { ...(await known(`safety_crew_${user.id}`, () => crewView<Crews>('crews'))), known: true }
  } catch {
    return { places: [], people: [], known: false }
  }
}

/** What was read last stands in for what can't be read, or takes too long. */
function known<Data>(key: string, read: () => Promise<Data>): Promise<Data> {
  return readOrRecall(key, async () => {
    const answer = await Promise.race([read(), pause(PATIENCE)])
    if (!answer) throw new Error('The backend takes too long to answer')
    return answer
  })
}

/** What was drawn under a paper. The phone keeps no copy: the pictures would take the room that the clock needs. */
export async function readSignatures(kind: Kind, id: string): Promise<Ack[]> {
  const { signed, column } = KINDS[kind]
  const read = supa.from(signed as 'safety_ack').select('*')
  const { data, error } = await read.eq(column as 'safety_item', id).order('signed_at')
  if (error) throw new Error(error.message)
  return data
}
