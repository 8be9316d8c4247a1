import { supa } from '../../core/client'
import { toast } from '../../core/toast'
import { allNamed } from './customers'
import { askWhich } from './whom'

export const NOBODY_ASKED = 'Nothing was saved yet: say which customer asked for this.'

interface Asker {
  business: string
  name: string
}

/**
 * Takes a step that needs the customer's record of whoever asks for work. It answers null where somebody has that name and nothing else says
 * whether it is them: then the office is asked, and the step taken again. Undefined when it thinks better of it.
 */
export async function knowing<Answer extends { data: unknown; error: unknown }>(
  { business, name }: Asker,
  step: (customer: string) => PromiseLike<Answer>,
): Promise<Answer | undefined> {
  const answer = await step('')
  if (answer.error || answer.data !== null) return answer
  const whom = await askWhich(name, await allNamed(business, name))
  return whom && step(whom === 'new' ? whom : whom.id)
}

/** Puts whoever sent a request on file. Answers whether it did, or found them there. */
export async function addAsCustomer(p_request: string, asker: Asker): Promise<boolean> {
  const added = await knowing(asker, (p_customer) => supa.rpc('add_lead_as_customer', { p_request, p_customer }))
  if (!added) return false
  if (added.error) throw new Error(added.error.message)
  toast(
    added.data ? 'Added to your customers ✓ — now in the Customers list.' : 'They are in your Customers list already.',
  )
  return true
}
