import type { Context } from '../context'
import { ask, NotSent, readAnswer } from './carrier'
import { readSecrets } from './secrets'

export interface Question {
  /** What to do. Everything else is material, never an instruction. */
  task: string
  material: string
  /** A photo in JPEG. */
  photo?: Buffer
  /** The form of the answer, when it isn't a text. */
  form?: object
}

/** Puts a question to Gemini. Null when it isn't connected; throws `NotSent` with a reason for people. */
export async function askGemini(context: Context, { task, material, photo, form }: Question): Promise<string | null> {
  const { GEMINI_API_KEY: key } = await readSecrets(context)
  if (!key) return null
  const { GEMINI_URL, GEMINI_MODEL } = context.settings.environment
  const url = GEMINI_URL || 'https://generativelanguage.googleapis.com'
  const path = `/v1beta/models/${GEMINI_MODEL || 'gemini-flash-latest'}:generateContent`
  const { status, text } = await ask({ service: 'The AI service', recognises: true }, url + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-goog-api-key': key },
    body: JSON.stringify({
      systemInstruction: { parts: [{ text: task }] },
      contents: [
        {
          role: 'user',
          parts: [
            ...(photo ? [{ inlineData: { mimeType: 'image/jpeg', data: photo.toString('base64') } }] : []),
            { text: material },
          ],
        },
      ],
      generationConfig: {
        temperature: 0.2,
        ...(form && { responseMimeType: 'application/json', responseSchema: form }),
      },
    }),
  })
  const answer = readAnswer(text)
  if (status === 429 || status >= 500) throw new NotSent('later', 'The AI service is busy. Try again in a minute.')
  if (status >= 300) {
    console.error(`Gemini answered ${status}: ${answer.error?.message}`)
    throw new NotSent('refused', 'The AI service refuses our questions. Tell the people who run Wrenfold.')
  }
  const parts: { text?: string; thought?: boolean }[] = answer.candidates?.[0]?.content?.parts ?? []
  const said = parts.map((part) => (part.thought ? '' : (part.text ?? ''))).join('')
  if (!said.trim()) throw new NotSent('refused', 'The AI service had no answer to that.')
  return said.trim()
}
