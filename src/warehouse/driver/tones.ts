const TONES = { ok: { frequency: 880, length: 0.11 }, err: { frequency: 200, length: 0.32 } }

/** Whoever scans looks at the shelf and not at the phone. */
export function beep(kind: keyof typeof TONES): void {
  const { frequency, length } = TONES[kind]
  try {
    const output = new AudioContext()
    const tone = new OscillatorNode(output, { type: 'square', frequency })
    tone.connect(new GainNode(output, { gain: 0.08 })).connect(output.destination)
    tone.onended = () => void output.close()
    tone.start()
    tone.stop(output.currentTime + length)
  } catch {
    // The message says it, too.
  }
}
