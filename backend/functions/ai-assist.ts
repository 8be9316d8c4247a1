/*
 * Three endpoints pass words, a photo or a question on to the AI provider and answer with what it
 * returns. Each goes through limitQuestions before its input is looked at, so a call that is then
 * refused for its input has already counted. What passes the input checks reaches the provider
 * through inWords, which makes its refusals readable for the page.
 */
import { spend } from '../limits'
import { answerFromStock, draftText, isDraftTask, readBill } from '../providers/ai'
import { NotSent } from '../providers/carrier'
import { keepAllowance } from './allowance'
import { Failure, type FunctionCall, personOf, type ServerFunction } from './function'

const LONGEST_INPUT = 10_000

/** Turns rough words into a clean text, or a photographed bill into its figures. It writes nothing. */
export const aiAssist: ServerFunction = async (call) => {
  const { task, input, image } = call.body
  await limitQuestions(call)
  if (task === 'extract_invoice') return { ok: true, ...(await inWords(readBill(call.context, photoIn(image)))) }
  return draft(call, task, input)
}

/** Tidies up the note of a crew member for the customer. */
export const aiPolish: ServerFunction = async (call) => {
  await limitQuestions(call)
  return draft(call, call.body.kind, call.body.text)
}

/** Answers the office a question about the stock that the page sends along. */
export const inventoryAi: ServerFunction = async (call) => {
  const { question, context } = call.body
  await limitQuestions(call)
  // Runs as the caller, so the list holds the businesses whose books this person may read; an
  // empty one ends the call.
  const { rows } = await call.context.database.as(call.caller, (connection) =>
    connection.query<{ office: boolean }>(`select wf.businesses('read') <> '{}' as office`),
  )
  if (!rows[0]?.office) throw new Failure('Only the office can ask about the stock.')
  if (typeof question !== 'string' || !question.trim()) throw new Failure('Ask a question first.')
  if (question.length > LONGEST_INPUT) throw new Failure('The question is too long.')
  return { ok: true, answer: await inWords(answerFromStock(call.context, question.trim(), context)) }
}

async function limitQuestions(call: FunctionCall): Promise<void> {
  const person = await personOf(call)
  // Counts by person, the allowance below by business. A person past 120 in an hour stops here and
  // takes nothing from what their colleagues share.
  if (spend(call.context, [{ key: `ai of ${person.id}`, most: 120, seconds: 3600 }]) > 0) {
    throw new Failure('That was a lot in one hour. Wait a while, then try again.')
  }
  if (!person.operator) await keepAllowance(call, 'questions', person.business)
}

async function draft({ context }: FunctionCall, task: unknown, input: unknown) {
  if (!isDraftTask(task)) throw new Failure('This kind of text can’t be drafted.')
  if (typeof input !== 'string' || !input.trim()) throw new Failure('There are no words to start from.')
  // Measures the text before trimming, so blanks at the ends count towards the 10,000.
  if (input.length > LONGEST_INPUT) throw new Failure('The text is too long to draft at once.')
  return { ok: true, ...(await inWords(draftText(context, task, input.trim()))) }
}

/** Why there is no answer is for the page to say. */
function inWords<T>(answer: Promise<T>): Promise<T> {
  return answer.catch((error) => {
    // A page shows a Failure as it stands; other errors pass through unchanged.
    throw error instanceof NotSent ? new Failure(error.message) : error
  })
}

function photoIn(image: unknown): Buffer {
  // What isn't a base64 JPEG data address leaves `content` undefined. A PNG, for instance, becomes
  // a buffer of 0 bytes and fails the size check below.
  const [, content] = (typeof image === 'string' && /^data:image\/jpeg;base64,([A-Za-z0-9+/=]+)$/.exec(image)) || []
  const photo = Buffer.from(content ?? '', 'base64')
  if (photo.length < 1000) throw new Failure('Try a clearer, flatter photo.')
  return photo
}
