import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { draw, html } from '../../core/html'
import { pictured } from '../../core/label'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { moveOn, withCustomer, writeInvoice } from './billing'
import { periodAfter, rhythmOf, type Template } from './template'

/** The most invoices that one run writes for a template. The next run goes on from there. */
const MOST = 24
const NOTICE_STAYS = 15_000

/** Writes the invoices of all templates that have come due, one a period. Answers how many it wrote. */
export async function billDue({ id }: { id: string }): Promise<number> {
  const { data: due } = await supa.rpc('due_recurring', { p_owner: id, p_today: today10() })
  if (!due?.length) return 0
  // A clock that runs ahead would bill customers for months to come.
  const { data: now } = await supa.rpc('office_time')
  if (!now) return 0
  const today = today10(new Date(now))
  let made = 0
  for (const template of due) made += await bill(template, today)
  if (made) tellMade(made)
  return made
}

async function bill(due: Template, today: string): Promise<number> {
  const template = await withCustomer(due)
  const rhythm = rhythmOf(template)
  let period = template.next_run!
  let billed = ''
  let made = 0
  try {
    while (period <= today && made < MOST) {
      if (await writeInvoice(template, period, period)) made++
      billed = period
      period = periodAfter(period, rhythm)
    }
  } catch (error) {
    // The next run tries this period again.
    const what = template.subject || template.customer_name || 'recurring'
    toast(`Couldn't create the repeating invoice “${what}”: ${explain((error as Error).message)}`)
  }
  if (billed) await moveOn(template, billed)
  return made
}

function tellMade(made: number): void {
  $('rec-made-notice')?.remove()
  const notice = document.createElement('div')
  notice.id = 'rec-made-notice'
  notice.className = 'no-print'
  notice.setAttribute('role', 'status')
  const [were, them] = made === 1 ? [' was', 'it'] : ['s were', 'them']
  const text = `🔁 ${made} recurring invoice${were} just created (unpaid). Review & send ${them} from Invoices.`
  draw(notice, html`<p>${pictured(text)}</p><button type="button" class="btn quiet">Got it</button>`)
  notice.querySelector('button')!.addEventListener('click', () => notice.remove())
  document.body.append(notice)
  setTimeout(() => notice.remove(), NOTICE_STAYS)
}
