/*
 * Builds the wording of an invitation mail: French when the language is exactly 'fr', English for
 * all else, null included. The address is first made into a link, then one of two builders chooses
 * the sentences by kind and tier. Both builders return the same shape and decide in the same
 * order, so a new kind or tier has to be handled in each of them.
 */
import { html, type Markup } from '../../src/core/html'

export interface Invited {
  email: string
  kind: 'crew' | 'office' | 'firm'
  /**
   * Matters for the kind 'office' alone, and there only 'bookkeeper' changes the wording.
   */
  tier: string | null
}

interface Words {
  subject: string
  text: (string | Markup)[]
  button: string
  note: string
  /** Before and behind the address that answers questions. */
  questions: [string, string]
}

/** What an invitation says, in the language in which the business was set up. */
export function invitationWords(language: string | null, from: string, invited: Invited, address: string): Words {
  // The link opens the full address but shows it without the scheme and the query:
  // host/join/?t=abc is shown as host/join.
  const shown = html`<a href="${address}">${address.replace(/^https?:\/\/|\/?\?.*$/g, '')}</a>`
  return language === 'fr' ? inFrench(from, invited, shown) : inEnglish(from, invited, shown)
}

function inEnglish(from: string, { email, kind, tier }: Invited, address: Markup): Words {
  // With satisfies, the two questions are inferred as a pair. A plain constant would make them
  // string[], which doesn't fit Words.
  const common = {
    note: "If you weren't expecting this, you can ignore this email.",
    questions: ['Questions? Write to', 'instead of answering here.'],
  } satisfies Partial<Words>
  // Returns before the link and the email are used: a firm's text is plain strings and has neither
  // of them.
  if (kind === 'firm') {
    return {
      ...common,
      subject: `${from} has invited you to its team`,
      text: [
        'Hi,',
        `${from} has invited you to its team, to keep the books of its clients on Wrenfold. Create an account, or sign in if you have one.`,
      ],
      button: 'Open the invitation',
    }
  }
  // Crew is decided first, whatever the tier. An office invitation with the tier null ends at the
  // team member. Each piece begins with a space because it follows the closing tag directly.
  const role = kind === 'crew' ? ' to their crew' : tier === 'bookkeeper' ? ' as their bookkeeper' : ' as a team member'
  return {
    ...common,
    subject: `You're invited to join ${from} on Wrenfold`,
    text: [
      html`<p>Hi,</p>
<p><b>${from}</b> has invited you to join them on <b>Wrenfold</b>${role}.</p>
${kind === 'crew' && html`<p>You'll get a mobile <b>time-clock</b> to clock in &amp; out right at the jobsite.</p>`}
<p><b>Get started in about a minute:</b></p>
<ol>
<li>Open ${address}</li>
<li>Tap <b>Create account</b> and sign up using <b>this email address</b> (${email})</li>
<li>That's it — your account links to ${from} automatically.</li>
</ol>
<p>You have an account already? Sign in there with it, and you read what changes before you join.</p>
<p>Welcome aboard!</p>`,
    ],
    button: 'Open Wrenfold',
  }
}

function inFrench(from: string, { email, kind, tier }: Invited, address: Markup): Words {
  const common = {
    note: 'Si vous n’attendiez pas cette invitation, ignorez ce courriel.',
    questions: ['Des questions ? Écrivez à', 'plutôt que de répondre ici.'],
  } satisfies Partial<Words>
  if (kind === 'firm') {
    return {
      ...common,
      subject: `${from} vous invite dans son équipe`,
      text: [
        'Bonjour,',
        `${from} vous invite dans son équipe, pour tenir les livres de ses clients sur Wrenfold. Créez un compte, ou connectez-vous si vous en avez un.`,
      ],
      button: 'Ouvrir l’invitation',
    }
  }
  // The same cases in the same order as in English: 'office' with 'bookkeeper' gives « pour tenir
  // ses livres ».
  const role = kind === 'crew' ? ' dans son équipe' : tier === 'bookkeeper' ? ' pour tenir ses livres' : ' au bureau'
  return {
    ...common,
    subject: `${from} vous invite à rejoindre son équipe sur Wrenfold`,
    text: [
      html`<p>Bonjour,</p>
<p><b>${from}</b> vous invite sur <b>Wrenfold</b>${role}.</p>
${kind === 'crew' && html`<p>Vous y aurez un <b>pointage mobile</b>, pour pointer à l’arrivée et au départ, sur le chantier même.</p>`}
<p><b>Une minute suffit pour commencer :</b></p>
<ol>
<li>Ouvrez ${address}</li>
<li>Touchez <b>Créer un compte</b> et inscrivez-vous avec <b>cette adresse courriel</b> (${email})</li>
<li>C’est tout : votre compte est lié à ${from} automatiquement.</li>
</ol>
<p>Vous avez déjà un compte ? Connectez-vous avec lui : vous lirez ce qui change avant de vous joindre à l’équipe.</p>
<p>Bienvenue à bord !</p>`,
    ],
    button: 'Ouvrir Wrenfold',
  }
}
