import { supa } from './client'
import { toast } from './toast'

const ONE_HOUR = 3600

/** Shows a stored file in a window of its own. Phones open one only in the moment of the tap. */
export async function openStored(
  bucket: 'documents' | 'project-docs',
  path: string,
  failure = "Couldn't open the file.",
): Promise<void> {
  const viewer = window.open('', '_blank')
  if (!viewer) return toast('Allow pop-ups to see files.')
  const { data } = await supa.storage.from(bucket).createSignedUrl(path, ONE_HOUR)
  if (!data) {
    viewer.close()
    return toast(failure)
  }
  viewer.opener = null
  viewer.location.replace(data.signedUrl)
}
