import { type Namespace, WF } from '../../core/namespace'
import type { Database } from '../../core/tables'

type Crew = NonNullable<Namespace['worker']>
export type Job = Crew['myJobs'][number]
export type Task = Database['public']['Tables']['worker_tasks']['Row']

/** What the crew app knows of its person. These views stand nowhere else. */
export const crew = () => WF.worker!

export const jobOf = (id: string) => crew().myJobs.find((job) => job.id === id)
