import { supa } from './client'
import { explain } from './failure'
import { toast } from './toast'

const ONE_HOUR = 3600

type Bucket = 'documents' | 'project-docs' | 'agency-docs' | 'kyc-docs' | 'partner-uploads'

/**
 * Shows a stored file in a window of its own. Phones open one only in the moment of the tap. A `failure` that ends with a colon
 * goes on with the reason.
 */
export async function openStored(
  bucket: Bucket,
  path: string,
  failure = "Couldn't open the file.",
  seconds = ONE_HOUR,
): Promise<void> {
  const viewer = window.open('', '_blank')
  if (!viewer) return toast('Allow pop-ups to see files.')
  const { data, error } = await supa.storage.from(bucket).createSignedUrl(path, seconds)
  if (!data) {
    viewer.close()
    return toast(failure.endsWith(':') ? `${failure} ${explain(error.message)}` : failure)
  }
  viewer.opener = null
  viewer.location.replace(data.signedUrl)
}

/** How the address of a public file is stored: one of this server without its name, so that it holds when that changes. */
export function lastingAddress(address: string): string {
  return address.replace(`${window.location.origin}/`, '/')
}
