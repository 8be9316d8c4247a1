import { busy } from '../../core/busy'
import { explain } from '../../core/failure'
import { callFunction } from '../../core/functions'
import { $, say } from '../../core/page'
import { whenShown } from '../../core/view'
import { type Place, readPlaces } from './shelves'

/** A question goes out with at most so many lines of stock. */
const MOST = 2000

let wired = false

whenShown('wh-ask-form', () => {
  if (wired) return
  wired = true
  const form = $('wh-ask-form')!
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(form.querySelector('.btn'), ask)
  })
})

/** Puts a question about the stock of all places. */
async function ask(): Promise<void> {
  const question = $<HTMLInputElement>('wh-question')!.value.trim()
  if (!question) return
  say('wh-answer', 'Thinking…')
  try {
    const context = { locations: contextFor(question, await readPlaces()) }
    const { answer, failure } = await callFunction('inventory-ai', { question, context })
    if (answer?.ok) return say('wh-answer', answer.answer)
    const disabled = "The inventory assistant isn't enabled yet — deploy the inventory-ai function to turn it on."
    say('wh-answer', answer?.error || (/not found/i.test(failure ?? '') ? disabled : failure) || disabled, 'err')
  } catch (error) {
    say('wh-answer', `Couldn't reach the assistant: ${explain((error as Error).message)}`, 'err')
  }
}

/** What lies where. Of a stock too large to send, what the question may be about: what it names, and what runs low. */
function contextFor(question: string, places: Place[]) {
  const isLarge = places.reduce((sum, { lines }) => sum + lines.length, 0) > MOST
  const words = question.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []
  const named = (material: string) => words.some((word) => material.toLowerCase().includes(word))
  return places.map(({ name, kind, lines }) => ({
    name,
    kind,
    items: lines
      .filter(({ material, low }) => !isLarge || low || named(material))
      .slice(0, isLarge ? Math.ceil(MOST / places.length) : undefined)
      .map(({ material, on_hand, reorder_level }) => ({ material, on_hand, reorder_level })),
  }))
}
