import { signedPath } from '../storage/service'
import type { ServerFunction } from './function'

const ONE_HOUR = 3600

/** The files that come with the invoice behind a customer's link, by addresses that open them for an hour. */
export const invoiceFiles: ServerFunction = async ({ body, context }) => {
  // Only what lies where the invoice form puts its files: the office writes the paths.
  const { rows } = await context.database.query<{ name: string; path: string }>(
    `select file ->> 'name' as name, file ->> 'path' as path
     from invoices, jsonb_array_elements(case jsonb_typeof(attachments) when 'array' then attachments else '[]' end)
       with ordinality as f (file, place)
     where share_token = $1 and starts_with(file ->> 'path', owner || '/inv_') order by place`,
    [String(body.token ?? '')],
  )
  const files = rows.map(({ name, path }) => ({
    name,
    address: `/storage/v1${signedPath('documents', path, ONE_HOUR, context.secret)}`,
  }))
  return { ok: true, files }
}
