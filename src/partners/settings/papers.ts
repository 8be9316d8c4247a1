import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { takePapers } from '../verification/papers-form'

let isTaken = false

/** Lets partners show who they are without leaving the page. `again` reads their figures anew. */
export function takePapersHere(again: () => Promise<void>): void {
  if (isTaken) return
  isTaken = true
  takePapers({
    line: 'k-msg',
    noVideo: 'Please attach your face video (straight, then left, then right).',
    partner: personOnDevice()?.id,
    async sent() {
      $<HTMLButtonElement>('k-submit')!.disabled = true
      say('k-msg', '✓ Submitted — your identity is now under review.', 'ok')
      await again()
    },
  })
}
