import { supa } from '../../../core/client'
import { openStored } from '../../../core/stored-file'
import { toast } from '../../../core/toast'

const ONE_HOUR = 3600

const filesOfWork = () => supa.storage.from('project-docs')

/** Where stored files can be seen for an hour, by their path. */
export async function addressesOf(paths: string[]): Promise<Map<string, string>> {
  if (!paths.length) return new Map()
  const { data, error } = await filesOfWork().createSignedUrls(paths, ONE_HOUR)
  if (error) throw new Error(error.message)
  return new Map(data.flatMap(({ path, signedUrl }) => (path && signedUrl ? [[path, signedUrl]] : [])))
}

export const openFile = (path: string, failure = "Couldn't open the photo.") =>
  openStored('project-docs', path, failure)

/** Saves a stored file on the device under the name that it was uploaded with. */
export async function saveFile(path: string, name: string): Promise<void> {
  const { data } = await filesOfWork().createSignedUrl(path, ONE_HOUR, { download: name })
  if (data) window.location.assign(data.signedUrl)
  else toast("Couldn't download the file.")
}

export async function storeFile(path: string, file: File): Promise<string | undefined> {
  const { error } = await filesOfWork().upload(path, file, { upsert: false })
  return error?.message
}
