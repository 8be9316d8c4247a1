import { PP_LABEL } from '../../business/constants'
import { cadenceOf, isSalary, perPeriodPay } from '../../business/pay'
import { money } from '../../core/format'
import { $ } from '../../core/page'
import { crew } from '../context'
import { freshStanding } from './reading'

/** What the employer owes, under the figures of the week on the clock screen. */
export async function renderEarnings(): Promise<void> {
  const { profile } = crew
  const salary = isSalary(profile)
  $('wk-earn')!.hidden = !salary && !(Number(profile.pay_rate) > 0)
  const tile = $('wk-salary')!
  tile.hidden = !salary
  if (salary) {
    tile.querySelector('span')!.textContent = `Salary per ${PP_LABEL[cadenceOf(profile)]}`
    tile.querySelector('b')!.textContent = money(perPeriodPay(profile))
    $('wk-about')!.textContent =
      'Your pay is a fixed salary — clocking in records your attendance and keeps your hours on file.'
  }
  const { owed } = await freshStanding()
  $('wk-owed')!.textContent = owed === null ? '—' : money(Math.max(0, owed))
}
