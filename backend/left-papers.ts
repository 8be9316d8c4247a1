import type { Work } from './scheduled-work'
import { sweep } from './storage/files'

/** Removes what people sent to show who they are as soon as nobody needs it any more, from the disk as well. */
export const leftPapers: Work = {
  name: 'left_papers',
  schedule: '* * * * *',
  every: 60_000,
  async run({ database, files }) {
    await database.query('select wf.drop_left_papers()')
    await sweep(database, files)
  },
}
