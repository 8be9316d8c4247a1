/*
 * Draws the top of a partner's page from the `Dashboard` it is given: code, sponsor, links and the
 * banner with the next step. `drawHead` sets each element both ways, shown or hidden, so it can
 * run again with newer data. `mayShare` decides whether `offerLink` gets a link or false, and
 * `drawBanner` tests the same two conditions to explain a lock.
 */
import { recruitLink, referralLink } from '../business/partner-links'
import { html } from '../core/html'
import { $, say } from '../core/page'
import type { Dashboard } from './dashboard'

/** Partners share their links once they have agreed to the terms and we know who they are. */
export const mayShare = (dash: Dashboard) => dash.agreement_accepted_at !== null && dash.kyc_status === 'verified'

/** The partner's code and links, and what they have to do before they may share them. */
export function drawHead(dash: Dashboard): void {
  for (const place of ['code', 'code-inline']) $(place)!.textContent = dash.code
  const sponsor = $('sponsor-note')!
  sponsor.textContent = `Invited by ${dash.sponsor_code}`
  sponsor.hidden = !dash.sponsor_code
  const business = $<HTMLAnchorElement>('own-business')!
  business.hidden = !dash.has_business
  // Whoever has no business of their own but does have access to one is sent to their clients
  // instead.
  business.textContent = dash.own_business ? 'My business →' : 'My clients →'
  // Without a name the console opens a client's.
  business.search = dash.own_business ? `as=${dash.own_business}` : ''
  $('tab-agent')!.hidden = !dash.is_agent
  offerLink('reflink', 'copybtn', mayShare(dash) && referralLink(dash.code))
  offerLink('recruitlink', 'copybtn2', mayShare(dash) && recruitLink(dash.code))
  drawBanner(dash)
  $('written')!.hidden = !dash.unread_messages
}

/**
 * Given false, the field shows why it is locked, and both it and the copy button are disabled.
 */
function offerLink(field: string, button: string, link: string | false): void {
  const input = $<HTMLInputElement>(field)!
  const copy = $<HTMLButtonElement>(button)!
  input.value = link || "Locked until you're verified — see below"
  input.disabled = copy.disabled = !link
  // Assigned as a property, so drawing again replaces the handler instead of adding a second one.
  // The code that copies is fetched on the first press.
  copy.onclick = async () => (await import('./acts')).copyLink(input, copy)
}

function drawBanner({ agreement_accepted_at, kyc_status }: Dashboard): void {
  const way = (text: string) => html`<a href="affiliate-kyc.html">${text}</a>`
  const banner = $('kyc-banner')!
  // Undoes the hiding of an earlier drawing; only the verified case hides the banner again.
  banner.hidden = false
  // The agreement comes before the identity check: a verified partner who hasn't accepted it still
  // sees this banner, in line with `mayShare`.
  if (!agreement_accepted_at) {
    const text =
      'Accept your Partner Agreement to unlock your referral link — it covers your duties and how commission is paid.'
    say(banner, html`<span class="pic">📄 </span>${text} ${way('Accept the Partner Agreement →')}`, 'warn')
  } else if (kyc_status === 'verified') banner.hidden = true
  else if (kyc_status === 'submitted') {
    const text = "Your identity is under review. Your referral link unlocks once you're verified."
    say(banner, html`<span class="pic">🕓 </span>${text}`)
    banner.classList.add('info')
  } else if (kyc_status === 'rejected') {
    const text = 'Your identity check did not pass. Please re-submit clear documents.'
    say(banner, html`<span class="pic">⚠ </span>${text} ${way('Verify your identity →')}`, 'err')
  } else {
    const text = 'Identity verification required to unlock your referral link and activate payouts.'
    say(banner, html`<span class="pic">🪪 </span>${text} ${way('Verify your identity →')}`, 'warn')
  }
}
