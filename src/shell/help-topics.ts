/*
 * Holds the questions and answers of the help sheet and picks those that concern one kind of
 * viewer. The list is fixed text, written once as the module loads; the sheet asks topicsFor for
 * its share each time it opens and makes a fold-out of every entry.
 */
import { html, type Markup } from '../core/html'

/**
 * One question with its answer, shown folded until somebody opens it.
 */
export interface Topic {
  /**
   * Whom it concerns. A viewer is an owner or a worker; "both" exists only here, for entries that
   * everybody gets.
   */
  who: 'owner' | 'worker' | 'both'
  /**
   * The line that stays visible, in the words of the person who is stuck.
   */
  q: string
  /**
   * Built with html, since answers carry tags: bold for the step that matters, breaks and a link.
   */
  a: Markup
}

/** What people really get stuck on. Each answer is the fix, not a tour. */
const TOPICS: Topic[] = [
  {
    who: 'owner',
    q: "My crew didn't get the invite, or can't sign in",
    a: html`Crews rarely read e-mail. After you add someone, send the invitation from the crew screen <b>as a text from your own phone</b>.<br>Still locked out? They must sign in with <b>exactly the e-mail address you invited</b>. Another address makes another account.`,
  },
  {
    who: 'owner',
    q: "A worker's pay shows $0, or their hours are missing",
    a: html`They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.<br>The crew roster marks everybody who <b>hasn't connected</b>. Invite them again at the address they use.`,
  },
  {
    who: 'owner',
    q: 'Tax is wrong — no PST, or 0% on the invoice',
    a: html`Set your <b>province in Settings</b>. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.<br>Invoices you already made don't change: a sent invoice is a record.`,
  },
  {
    who: 'owner',
    q: 'I want crew on payroll who will never use the app',
    a: html`Add them in the crew roster as <b>crew members without the app</b>. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.`,
  },
  {
    who: 'owner',
    q: 'How do I let customers pay an invoice online?',
    a: html`<b>Connect payouts in Settings.</b> Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.`,
  },
  {
    who: 'worker',
    q: "I can't see my pay",
    a: html`Sign in with <b>the e-mail address your employer invited</b>. If you use another one, ask to be invited again at that address. Nothing is lost.`,
  },
  {
    who: 'worker',
    q: 'I forgot to clock out',
    a: html`Tell your employer, who can correct the shift from the office. Where your employer allows it, you can also <b>add a missed shift</b> from the clock screen.`,
  },
  {
    who: 'both',
    q: "It won't load, or I'm not sure it saved",
    a: html`The app works without signal and catches up when you're back in range. <b>What is saved on your phone sends itself.</b><br>Pull down to refresh, or close the app and open it again.`,
  },
  {
    who: 'owner',
    q: 'Cancelling, refunds, or getting my data out',
    a: html`It's all on our <a href="/faq" target="_blank" rel="noopener">FAQ</a>: how to export, what happens to your data, and how to delete your account.`,
  },
]

/**
 * Keeps the order of the list, so an entry's place there is its place on the sheet. An owner gets
 * seven of the nine, a worker three.
 */
export function topicsFor(viewer: 'owner' | 'worker'): Topic[] {
  return TOPICS.filter(({ who }) => who === 'both' || who === viewer)
}
