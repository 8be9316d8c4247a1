/*
 * Lists the businesses a partner referred, counts them by state and offers a win-back choice for
 * those that don't pay. `runRate` supplies the paying count and monthly sum here and is exported
 * for other views, so the figures match. The counts split the list into paying, left and never
 * subscribed. Rows are plain markup, and one handler on their container serves all the choices.
 */
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Referral } from '../dashboard'
import { noRows } from '../texts'
import { stateOf } from './state'

const WINBACK = ['open', 'contacted', 'recovered', 'lost']

/** How many pay, and what they bring the partner a month. */
export function runRate(referrals: Referral[]): { active: number; monthly: number } {
  const paying = referrals.filter(({ is_active }) => is_active)
  // An amount that is missing or no number counts as 0, and one that arrives as text is added as a
  // number instead of being joined to the sum.
  return {
    active: paying.length,
    monthly: paying.reduce((sum, { monthly_commission }) => sum + (Number(monthly_commission) || 0), 0),
  }
}

export function drawReferrals(referrals?: Referral[]): void {
  // A missing list means it couldn't be read, unlike an empty one. The figures above the table are
  // then left as they were.
  if (!referrals) {
    draw($('referrals'), noRows(6, 'Your referrals couldn’t be read.'))
    return
  }
  const { active, monthly } = runRate(referrals)
  const lapsed = referrals.filter(hasLeft).length
  // What remains after the other two groups: 10 referrals with 6 active and 3 lapsed leave 1.
  // `hasLeft` excludes active ones, so nobody is counted twice.
  const never = referrals.length - active - lapsed
  $('rf-total')!.textContent = String(referrals.length)
  $('rf-active')!.textContent = String(active)
  $('rf-lapsed')!.textContent = String(lapsed)
  $('rf-pending')!.textContent = never > 0 ? `+${never} never subscribed` : ''
  $('rf-mrr')!.textContent = money(monthly)
  const empty = 'No referred customers yet. Share your link — anyone who signs up through it shows up here.'
  draw($('referrals'), referrals.length ? html`${referrals.map(row)}` : noRows(6, empty))
  // Assigned rather than added, so drawing again leaves a single handler. It hears changes from
  // each select inside.
  $('referrals')!.onchange = async ({ target }) => (await import('../acts')).keepWinback(target as HTMLSelectElement)
}

/**
 * Either a leaving date or a canceled status is enough, and both spellings occur.
 */
function hasLeft({ is_active, churned_at, status }: Referral): boolean {
  return !is_active && (churned_at !== null || ['canceled', 'cancelled'].includes(status ?? ''))
}

function row(referral: Referral) {
  const { is_active, churn_reason, status } = referral
  const [style, text] = stateOf(status)
  return html`<tr${!is_active && html` class="lapsed"`}>
    <td><b data-no-tr>${referral.name}</b>${!is_active && churn_reason && html`<small>Reason: ${churn_reason}</small>`}</td>
    <td class="kind">${referral.type}</td>
    <td>${referral.plan}</td>
    <td><span class="pill ${style}">${text}</span></td>
    <td class="num">${money(referral.monthly_commission)}</td>
    <td>${is_active ? '—' : winback(referral)}</td>
  </tr>`
}

/**
 * No stored status is shown as "open". The type and id on the element tell which referral a
 * changed select belongs to.
 */
function winback({ name, type, subject_id, winback_status }: Referral) {
  return html`<select aria-label="Win-back of ${name}" data-type="${type}" data-id="${subject_id}">${WINBACK.map(
    (state) =>
      html`<option value="${state}"${state === (winback_status || 'open') && html` selected`}>${state[0]!.toUpperCase()}${state.slice(1)}</option>`,
  )}</select>`
}
