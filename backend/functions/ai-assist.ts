import { spend } from '../limits'
import { type DraftTask, draftText, readBill } from '../providers/ai'
import { Failure, personOf, type ServerFunction } from './function'

const DRAFTS: DraftTask[] = ['draft_pro', 'draft_flha', 'draft_daily_log', 'draft_change_order']
const LONGEST_INPUT = 10_000

/** Turns rough words into a clean text, or a photographed bill into its figures. It writes nothing. */
export const aiAssist: ServerFunction = async (call) => {
  const { task, input, image } = call.body
  const person = await personOf(call)
  if (spend(call.context, [{ key: `ai of ${person.id}`, most: 120, seconds: 3600 }]) > 0) {
    throw new Failure('That was a lot in one hour. Wait a while, then try again.')
  }
  if (task === 'extract_invoice') return { ok: true, ...(await readBill(photoIn(image))) }
  if (!DRAFTS.includes(task as DraftTask)) throw new Failure('This kind of text can’t be drafted.')
  if (typeof input !== 'string' || !input.trim()) throw new Failure('There are no words to start from.')
  if (input.length > LONGEST_INPUT) throw new Failure('The text is too long to draft at once.')
  return { ok: true, ...(await draftText(task as DraftTask, input.trim())) }
}

function photoIn(image: unknown): Buffer {
  const [, content] = (typeof image === 'string' && /^data:image\/jpeg;base64,([A-Za-z0-9+/=]+)$/.exec(image)) || []
  const photo = Buffer.from(content ?? '', 'base64')
  if (photo.length < 1000) throw new Failure('Try a clearer, flatter photo.')
  return photo
}
