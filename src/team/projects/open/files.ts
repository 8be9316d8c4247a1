import { supa } from '../../../core/client'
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

/** Shows a stored file in a window of its own. Phones open one only in the moment of the tap. */
export async function openFile(path: string, failure = "Couldn't open the photo."): Promise<void> {
  const viewer = window.open('', '_blank')
  if (!viewer) return toast('Allow pop-ups to see files.')
  const { data } = await filesOfWork().createSignedUrl(path, ONE_HOUR)
  if (!data) {
    viewer.close()
    return toast(failure)
  }
  viewer.opener = null
  viewer.location.replace(data.signedUrl)
}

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
