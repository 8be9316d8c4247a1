import { signedPath } from '../storage/service'
import type { ServerFunction } from './function'

const ONE_HOUR = 3600

/** The photos of the estimate behind a customer's link, by addresses that open them for an hour. */
export const estimatePhotos: ServerFunction = async ({ body, context }) => {
  // Only what lies in the business's own folder for estimates: its office writes the references.
  const { rows } = await context.database.query<{ photo: string; path: string | null }>(
    `select photo, substring(photo from 'project-docs:(' || owner || '/estimates/.*)') as path
     from estimates, jsonb_array_elements_text(photos) with ordinality as p (photo, place)
     where share_token = $1 and (photo like 'data:image/%' or photo like 'project-docs:' || owner || '/estimates/%') order by place`,
    [String(body.token ?? '')],
  )
  const photos = rows.map(({ photo, path }) =>
    path ? `/storage/v1${signedPath('project-docs', path, ONE_HOUR, context.secret)}` : photo,
  )
  return { ok: true, photos }
}
