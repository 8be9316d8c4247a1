import { type Namespace, WF } from '../../core/namespace'
import type { Database } from '../../core/tables'

type Crew = NonNullable<Namespace['worker']>
export type Job = Crew['myJobs'][number]
type Tables = Database['public']['Tables']
export type Task = Tables['worker_tasks']['Row']
/** What the office keeps with a job for its crew, or its customer wrote who asked for it. */
export type Paper = Partial<
  Pick<Tables['project_docs']['Row'], 'job_id' | 'title' | 'note' | 'file_name' | 'file_path'>
>

/** What the crew app knows of its person. These views stand nowhere else. */
export const crew = () => WF.worker!

export const jobOf = (id: string) => crew().myJobs.find((job) => job.id === id)
