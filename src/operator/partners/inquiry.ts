/*
 * Shows the operator the referrals of one partner, found by code or email, with a summary line
 * above the table. The form and showReferralsOf both end in lookUp, which takes its question from
 * the input field. Because answers may overtake each other, the latest question is remembered and
 * older answers are dropped.
 */
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { invMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, say, showView } from '../../core/page'
import { entered, on } from '../../shell/sign-in/fields'

interface Referral {
  name: string | null
  type: string | null
  plan: string | null
  is_active: boolean
  status: string | null
  monthly_commission: number
  churn_reason: string | null
  winback_note: string | null
}

/** Whom one partner brought, as they see it themselves. */
export function startInquiry(): void {
  on('afq-form', 'submit', (event) => {
    event.preventDefault()
    void lookUp()
  })
}

/**
 * The field must be filled before lookUp runs, as the code is read from there and not passed on.
 */
export function showReferralsOf(code: string): Promise<void> {
  showView('view-affiliate-inquiry')
  $<HTMLInputElement>('afq-input')!.value = code
  return lookUp()
}

/** Of several questions in a row the last one is answered. */
let latest = ''

async function lookUp(): Promise<void> {
  const asked = entered('afq-input')
  // Set before the check for an empty field, so that clearing the field also discards an answer
  // still under way.
  latest = asked
  // Takes the previous partner's rows away, so they never stand under a new question or an error.
  show([])
  if (!asked) return say('afq-msg', 'Enter an affiliate code or email.')
  say('afq-msg', 'Looking up…')
  const { data, error } = await supa.rpc('admin_affiliate_referrals', { p_affiliate: asked })
  // If A is asked and then B, A's late answer finds B in latest and stops here. The check precedes
  // the error message, so an outdated failure stays silent too.
  if (asked !== latest) return
  if (error) return say('afq-msg', `Couldn't load: ${explain(error.message)}`, 'err')
  const all = data as unknown as Referral[]
  if (all.length === 0) {
    return say('afq-msg', `No referrals found for “${asked}” — check the code/email, or the affiliate has none yet.`)
  }
  const active = all.filter(({ is_active }) => is_active)
  // Number matters if an amount arrives as text: 0 + '12.5' would join to '012.5' instead of
  // adding. Inactive referrals are left out, and row shows them as 0, so the column agrees with
  // this sum.
  const monthly = active.reduce((sum, { monthly_commission }) => sum + Number(monthly_commission), 0)
  say(
    'afq-msg',
    html`${all.length} ${all.length === 1 ? 'referral' : 'referrals'} · ${active.length} active · you pay/mo <b>${invMoney(monthly)}</b>`,
  )
  show(all)
}

function show(all: Referral[]): void {
  $('afq-table')!.hidden = all.length === 0
  draw($('afq-list'), html`${all.map(row)}`)
}

function row({
  name,
  type,
  plan,
  is_active,
  status,
  monthly_commission,
  churn_reason,
  winback_note,
}: Referral): Markup {
  // Whoever has never subscribed, or is still trying it, hasn't left.
  const hasLeft = !is_active && status !== 'none' && status !== 'trialing'
  // For example 'past_due' is shown as 'Past due', and a missing status as 'Canceled'.
  const state = status === 'none' ? 'not subscribed' : (status || 'canceled').replaceAll('_', ' ')
  return html`<tr>
    <td class="ac-title" data-no-tr><b>${name || '—'}</b></td>
    <td data-label="Type">${type || '—'}</td>
    <td data-label="Plan">${plan || '—'}</td>
    <td data-label="Status">${
      is_active
        ? html`<span class="pill paid">Active</span>`
        : html`<span class="pill ${hasLeft ? 'unpaid' : 'draft'}">${state.charAt(0).toUpperCase() + state.slice(1)}</span>`
    }</td>
    <td class="num" data-label="You pay/mo">${invMoney(is_active ? monthly_commission : 0)}</td>
    <td data-label="Retention">${
      hasLeft
        ? html`<span data-no-tr>${churn_reason || '(no reason)'}${winback_note && html` · <span class="muted">note: ${winback_note}</span>`}</span>`
        : '—'
    }</td></tr>`
}
