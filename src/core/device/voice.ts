/*
 * Puts a hold-to-talk button after a text field and adds what the browser's speech recognition
 * hears to the field's text. `listening` holds the recognition in use, or null: the label, the
 * guard against a second start and the restart after a silence all depend on it. Finished phrases
 * go through `write`, which also fires an `input` event, so that listeners on the field notice
 * them like typing.
 */
import { draw, html } from '../html'

interface Recognition extends EventTarget {
  lang: string
  continuous: boolean
  interimResults: boolean
  onresult: ((event: { resultIndex: number; results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null
  onend: (() => void) | null
  onerror: (() => void) | null
  start(): void
  stop(): void
}

type Recognizer = new () => Recognition
type TextField = HTMLInputElement | HTMLTextAreaElement

declare global {
  interface Window {
    SpeechRecognition?: Recognizer
    webkitSpeechRecognition?: Recognizer
  }
  interface HTMLElement {
    _voiceWired?: boolean
  }
}

/** Puts a button behind a text field that writes down what is said while it is held. */
export function attachVoice(field?: TextField | null): void {
  const Recognizer = window.SpeechRecognition ?? window.webkitSpeechRecognition
  if (!field || field._voiceWired || !Recognizer) return
  field._voiceWired = true
  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'mini voice'
  field.after(button)

  let listening: Recognition | null = null
  const label = () => {
    button.classList.toggle('on', Boolean(listening))
    const words = html`<span class="pic">🎤 </span>Hold to talk`
    draw(button, listening ? html`<span class="pic">🔴 </span>Listening… (release)` : words)
  }
  const stop = () => {
    // Emptied before `stop()` is called, because the `end` event that follows restarts whatever
    // recognition is still the current one. Words that arrive after the release are still written.
    const ended = listening
    listening = null
    ended?.stop()
    label()
  }
  const start = () => {
    if (listening) return
    const recognition = new Recognizer()
    recognition.lang = navigator.language || 'en-US'
    recognition.continuous = true
    recognition.interimResults = false
    recognition.onresult = ({ resultIndex, results }) =>
      write(
        field,
        Array.from(results)
          .slice(resultIndex)
          .map((result) => result[0]?.transcript ?? '')
          .join(''),
      )
    // It ends by itself after a silence, though the button is still held.
    recognition.onend = () => listening === recognition && begin(recognition, stop)
    recognition.onerror = () => listening === recognition && stop()
    listening = recognition
    label()
    begin(recognition, stop)
  }
  button.onpointerdown = (event) => {
    event.preventDefault()
    start()
  }
  // One release can fire several of these; the second call finds null and only draws the label
  // again.
  button.onpointerup = button.onpointerleave = button.onpointercancel = button.onblur = stop
  // Without the check for `repeat`, a key still held after an error would start listening again.
  button.onkeydown = ({ key, repeat }) => void (!repeat && (key === ' ' || key === 'Enter') && start())
  button.onkeyup = stop
  // A long press on a phone would open a menu.
  button.oncontextmenu = (event) => event.preventDefault()
  label()
}

function begin(recognition: Recognition, failed: () => void): void {
  try {
    recognition.start()
  } catch {
    failed()
  }
}

function write(field: TextField, words: string): void {
  const said = words.trim()
  if (!said) return
  const before = field.value.trimEnd()
  // "Leak " followed by " in the hall" becomes "Leak in the hall".
  field.value = before ? `${before} ${said}` : said
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
