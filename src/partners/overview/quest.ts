/*
 * Turns the dashboard into a checklist and links only the step that is due. Each step works out
 * for itself whether it is done, from the agreement, the identity check, the click figures or the
 * team; nothing is stored about progress. The drawing then compares each step with the first
 * undone one.
 */
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Dashboard } from '../dashboard'
import { counted } from '../texts'

/** Six steps from the agreement to the first recruit. The first that isn't done leads to where it is. */
export function affRenderQuest(dash: Dashboard): void {
  // Without click figures the three counts are 0, so the steps that rest on them show as not done.
  const { clicks = 0, signups = 0, active = 0 } = dash.clicks ?? {}
  const steps = [
    {
      title: 'Accept the Partner Agreement',
      line: 'Covers your duties and how commission is paid.',
      done: dash.agreement_accepted_at !== null,
      page: 'affiliate-kyc',
    },
    {
      title: 'Verify your identity',
      line: 'One-time check — unlocks your referral link.',
      done: dash.kyc_status === 'verified',
      page: 'affiliate-kyc',
    },
    {
      title: 'Share your link',
      line: 'Send it to one person who runs a trades business.',
      done: clicks > 0,
      page: 'affiliate-referrals',
    },
    {
      title: 'Get your first signup',
      line: 'Someone clicks your link and creates an account.',
      done: signups > 0,
      page: 'affiliate-referrals',
    },
    {
      title: 'Land your first paying client',
      line: 'This is when you start earning.',
      done: active > 0,
      page: 'affiliate-referrals',
    },
    {
      title: 'Recruit your first partner',
      line: 'Use your recruiting link — you earn a share of what they bring in.',
      done: Boolean(dash.team?.length),
      page: 'affiliate-team',
    },
  ]
  // With the agreement and identity done but no clicks, this is "Share your link". Once all six
  // are done it is undefined, no step equals it and the list has no link.
  const current = steps.find(({ done }) => !done)
  $('quest-clicks')!.textContent = clicks > 0 ? `${counted(clicks, 'click')} on your link` : ''
  // Steps may be finished out of order: a partner with a recruit but no clicks sees the last step
  // ticked while the third is still the current one.
  draw(
    $('quest-list'),
    html`${steps.map((step) => {
      const text = html`<i class="step">${step.done && '✓'}</i><div><b>${step.title}</b><small>${step.line}</small></div>`
      if (step === current) return html`<li class="current"><a href="${step.page}.html">${text}</a></li>`
      return html`<li class="${step.done ? 'done' : 'later'}">${text}</li>`
    })}`,
  )
}
