/*
 * Fills the tiles with somebody's pay and the wallet below the clock. The payments view is renewed
 * first if it stands open, then the tiles and the wallet are drawn side by side once their place
 * is shown.
 */
import { PP_LABEL } from '../../business/constants'
import { cadenceOf, isSalary, perPeriodPay } from '../../business/pay'
import { money } from '../../core/format'
import { $ } from '../../core/page'
import { drawWhenShown } from '../../core/views'
import { ownTerms } from '../context'
import { renewPayments } from './history'
import { readStanding } from './reading'
import { renderWallet } from './tickets'

/** What stands under the clock: what the employer owes, and what somebody takes along from job to job. */
export function renderEarnings(): unknown {
  renewPayments()
  return drawWhenShown($('wk-earn'), () => Promise.all([showOwed(), renderWallet()]))
}

async function showOwed(): Promise<void> {
  const terms = ownTerms()
  const salary = isSalary(terms)
  // Hides the place from somebody with neither a salary nor a rate above 0; a missing rate counts
  // as none.
  $('wk-earn')!.hidden = !salary && !(Number(terms.pay_rate) > 0)
  const tile = $('wk-salary')!
  tile.hidden = !salary
  if (salary) {
    tile.querySelector('span')!.textContent = `Salary per ${PP_LABEL[cadenceOf(terms)]}`
    tile.querySelector('b')!.textContent = money(perPeriodPay(terms))
    $('wk-about')!.textContent =
      'Your pay is a fixed salary — clocking in records your attendance and keeps your hours on file.'
  }
  // Comes last, so the salary stands there without waiting for this read.
  const { owed } = await readStanding()
  // An unknown sum shows a dash, not 0; a negative one, such as -50, shows as 0.
  $('wk-owed')!.textContent = owed === null ? '—' : money(Math.max(0, owed))
}
