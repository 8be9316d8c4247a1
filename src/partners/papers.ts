import { supa } from '../core/client'

/** Keeps a paper that shows who somebody is, in their own folder. Answers where: only they and its reviewer can open it. */
export async function storePaper(
  bucket: 'kyc-docs' | 'agency-docs',
  user: string,
  key: string,
  file: File,
): Promise<string> {
  const ending = file.name
    .slice(file.name.lastIndexOf('.') + 1)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
  const path = `${user}/${key}_${Date.now()}.${ending || 'bin'}`
  // No browser keeps it beyond the link that opened it.
  const options = { upsert: true, cacheControl: '0', ...(file.type && { contentType: file.type }) }
  const { error } = await supa.storage.from(bucket).upload(path, file, options)
  if (error) throw error
  return path
}
