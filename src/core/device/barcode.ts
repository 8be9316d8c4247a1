/*
 * Gets one code, from the camera where the browser can detect barcodes, otherwise from a dialog in
 * which it is typed. The camera is opened first, then a modal shows its picture and looks at it
 * again and again until a code turns up or the modal closes. Giving up either way comes back as
 * null.
 */
import { openDialog } from '../dialog'
import { html } from '../html'
import { showModal } from '../modal'
import { toast } from '../toast'

interface Detector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

declare global {
  interface Window {
    BarcodeDetector?: new () => Detector
  }
}

const FIRST_LOOK = 400
const NEXT_LOOK = 180

/** The code that the camera sees, or that somebody types where it can't be read. */
export async function scanBarcode(): Promise<string | null> {
  if (!window.BarcodeDetector || !navigator.mediaDevices?.getUserMedia) return typeCode()
  let camera: MediaStream
  try {
    camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
  } catch (error) {
    toast(`Couldn't open the camera: ${(error as Error)?.message || error}`)
    return null
  }
  try {
    // Without the await the camera would be stopped at once, before anything was seen.
    return await watch(camera, new window.BarcodeDetector())
  } catch {
    return null
  } finally {
    for (const track of camera.getTracks()) track.stop()
  }
}

async function typeCode(): Promise<string | null> {
  const entered = await openDialog({
    title: 'Enter code',
    note: window.isSecureContext
      ? "Live scanning isn't supported on this device. Type or paste the barcode."
      : 'Browsers open the camera only on https addresses, and this page came over http. Type or paste the barcode.',
    fields: [{ name: 'code', label: 'Barcode / code', type: 'text', required: true }],
    okText: 'Use code',
  })
  return entered?.code.trim() || null
}

function watch(camera: MediaStream, detector: Detector): Promise<string | null> {
  const dialog = showModal(html`<section class="scanner">
    <h2>Point the camera at a barcode or QR code…</h2>
    <video muted playsinline autoplay></video>
    <button type="button" class="btn quiet" data-cancel>Cancel</button>
  </section>`)
  const video = dialog.querySelector('video')!
  // The attribute alone doesn't mute a video that a script made, and phones play only muted ones.
  video.muted = true
  video.srcObject = camera
  void video.play().catch(() => {})
  return new Promise((resolve) => {
    let timer = 0
    const end = (code: string | null) => {
      clearTimeout(timer)
      resolve(code)
      dialog.close()
    }
    const look = async () => {
      // A look that fails counts as one that saw nothing, so a single bad picture doesn't end the
      // scan.
      const [first] = await detector.detect(video).catch(() => [])
      // The modal may have closed during the look. Another timer would then go on looking for
      // nobody.
      if (!dialog.open) return
      if (first?.rawValue) end(first.rawValue.trim())
      else timer = window.setTimeout(look, NEXT_LOOK)
    }
    timer = window.setTimeout(look, FIRST_LOOK)
    // After a find this runs too, but the promise was already settled with the code, and null no
    // longer changes it.
    dialog.addEventListener('close', () => end(null))
  })
}
