import { pause } from '../../core/pause'

/** A longer video isn't copied. */
const LONGEST = 30_000
const FRAMES_A_SECOND = 24
const FORMATS = ['video/webm;codecs=vp9', 'video/webm;codecs=vp8']

/**
 * Copies a video, without its sound, into a format that every browser plays. Phones record in others, which at least they play
 * themselves, so it is drawn frame by frame while it runs here. Whatever goes wrong, the answer is the video as it came.
 */
export async function affTranscodeVideo(file: File): Promise<File> {
  const address = URL.createObjectURL(file)
  const player = document.createElement('video')
  const over = new AbortController()
  try {
    // Some phones have no recorder: nobody need wait until the video has loaded.
    if (!('MediaRecorder' in window && 'captureStream' in HTMLCanvasElement.prototype)) return file
    player.muted = player.playsInline = true
    const failed = Promise.race([happens(player, 'error'), isLeft(over.signal)]).then(() => null)
    const loaded = happens(player, 'loadedmetadata')
    player.src = address
    if ((await Promise.race([loaded, failed, pause(LONGEST).then(() => null)])) === null) return file
    const copy = await Promise.race([record(player, over.signal), failed, pause(LONGEST)])
    if (!copy?.size) return file
    return new File([copy], `${file.name.replace(/\.[^.]*$/, '') || 'video'}.webm`, { type: 'video/webm' })
  } catch {
    return file
  } finally {
    over.abort()
    player.pause()
    URL.revokeObjectURL(address)
  }
}

/** Lets the video run to its end. */
async function record(player: HTMLVideoElement, over: AbortSignal): Promise<Blob> {
  const canvas = document.createElement('canvas')
  canvas.width = player.videoWidth || 480
  canvas.height = player.videoHeight || 640
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) ?? 'video/webm'
  const recorder = new MediaRecorder(canvas.captureStream(FRAMES_A_SECOND), { mimeType })
  const chunks: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => chunks.push(data))
  const stopped = happens(recorder, 'stop')
  const stop = () => recorder.state === 'inactive' || recorder.stop()
  over.addEventListener('abort', stop)
  player.addEventListener('ended', stop)
  const surface = canvas.getContext('2d')!
  const drawFrame = () => {
    if (player.paused || player.ended) return
    surface.drawImage(player, 0, 0, canvas.width, canvas.height)
    requestAnimationFrame(drawFrame)
  }
  player.addEventListener('play', () => {
    recorder.start()
    drawFrame()
  })
  await player.play()
  await stopped
  return new Blob(chunks, { type: 'video/webm' })
}

function happens(target: EventTarget, event: string): Promise<Event> {
  return new Promise((resolve) => target.addEventListener(event, resolve, { once: true }))
}

/** A page that nobody looks at draws no frames: the copy would stand still. */
function isLeft(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const look = () => document.hidden && resolve()
    document.addEventListener('visibilitychange', look, { signal })
    look()
  })
}
