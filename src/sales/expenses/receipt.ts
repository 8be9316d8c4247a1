import { supa } from '../../core/client'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'

const ONE_HOUR = 3600

/**
 * Shows an expense's receipt in a window of its own: the file from the office, else the photo from the field. Its address
 * is made only now, because it is good for an hour and the list may stand for a day.
 */
export async function openReceipt(id: string): Promise<void> {
  // Phones open windows only in the moment of the tap, before anything has been asked of the backend.
  const viewer = window.open('', '_blank')
  if (!viewer) return toast('Allow pop-ups to see receipts.')
  const { data, error } = await supa.from('expenses').select('receipt_path, receipt_data').eq('id', id).maybeSingle()
  const path = data?.receipt_path
  const file = path ? await supa.storage.from('documents').createSignedUrl(path, ONE_HOUR) : null
  const failure = error ?? file?.error
  if (failure && !data?.receipt_data) {
    viewer.close()
    throw new Error(failure.message)
  }
  if (!file?.data) return void run('openPhoto', data?.receipt_data, 'Receipt', viewer)
  viewer.opener = null
  viewer.location.replace(file.data.signedUrl)
}
