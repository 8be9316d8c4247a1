/*
 * Builds the markup of the account panel from data that is already loaded; nothing here fetches or
 * listens. accountPanel joins the boxes, and the user's ways of signing in decide the wording and
 * fields of the e-mail and password boxes. The ids and data-do names are the contract with the
 * code that acts on the panel: index.ts looks up its actions by data-do and recognises the file
 * field by its id, so a rename must be made on both sides.
 */
import type { User } from '@supabase/supabase-js'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { drawing } from '../icons'
import { initials, type Profile, roleLabel, waysIn } from './facts'

export interface Account {
  user: User
  /** Missing when it could not be read. */
  profile: Profile | null
  /**
   * Empty when there is none or it could not be read; accountPanel then leaves out the whole box.
   * The same goes for referralLink.
   */
  alias: string
  /** The link that earns a crew member's employer a discount. */
  referralLink: string
}

export function accountPanel({ user, profile, alias, referralLink }: Account): Markup {
  return html`<div class="account">
    <div class="hello"><div>
      <h1>${drawing('settings')} My account</h1>
      ${accountLine(user, profile)}
    </div></div>
    <p><a href="/download" target="_blank">${drawing('phone')} Get the Wrenfold app on your phone →</a></p>
    ${alias && aliasBox(alias)}
    ${referralLink && referralBox(referralLink)}
    <div id="acc-profile">${profileArea(user, profile)}</div>
    ${emailBox(user)}
    ${passwordBox(user)}
  </div>`
}

/** Nothing is offered for saving while it isn't known what it would replace. */
export function profileArea(user: User, profile: Profile | null): Markup {
  // An empty profile object is truthy, so someone without a row yet still gets the form to fill
  // in. Only null, a failed read, leads to the notice.
  return profile ? html`${photoBox(user, profile)}${profileBox(profile)}` : unreadable
}

/**
 * If provider is "Google" and the user also has an e-mail sign-in, the line reads "signs in with
 * Google + email"; without a social sign-in it is just "email". The role pill is left out when the
 * profile could not be read.
 */
function accountLine(user: User, profile: Profile | null): Markup {
  const { social, byEmail, provider } = waysIn(user)
  return html`<p>Signed in as <b>${user.email || '—'}</b>
    ${profile && html`<span class="pill plain">${roleLabel(profile)}</span>`}
    · signs in with <b>${social ? provider : 'email'}</b>${social && byEmail && ' + email'}
    ${user.created_at && html`· member since ${fmtDate(user.created_at)}`}</p>`
}

/**
 * Depends on no data, so it is built once. Its button needs no listener of its own, because the
 * panel's click listener picks it up by data-do.
 */
const unreadable = html`<section class="panel">
  <h2>Profile</h2>
  <p class="msg err" role="alert">Your profile couldn’t be loaded, so it isn’t shown here. Nothing has changed. Check your connection, then try again.</p>
  <button type="button" class="btn quiet" data-do="reloadProfile">Try again</button>
</section>`

function aliasBox(alias: string): Markup {
  return html`<section class="panel">
    <h2>Your Wrenfold address</h2>
    <p class="copyable"><code id="acc-alias" data-no-tr>${alias}</code> <button type="button" class="mini" data-do="copyAlias">Copy</button> ${message('alias')}</p>
    <p class="note">A private address reserved for your account — it keeps your real email off shared invoices &amp; documents. Sending &amp; receiving on it are rolling out.</p>
  </section>`
}

/**
 * The link stands in a read-only field, so it can be selected by hand but not altered.
 */
function referralBox(link: string): Markup {
  return html`<section class="panel">
    <h2>Refer &amp; save for your employer</h2>
    <p class="note">Know a business that could use Wrenfold? Share this link — your employer gets a discount when they sign up.</p>
    <div class="copyable"><input id="acc-referral" aria-label="Referral link" readonly value="${link}"> <button type="button" class="btn quiet" data-do="copyReferral">Copy link</button></div>
  </section>`
}

/**
 * The file input stays hidden, and its change event, which bubbles to the panel, is what starts
 * takePhoto. Remove is hidden rather than left out when there is no photo, so the button is in the
 * document either way.
 */
function photoBox(user: User, profile: Profile): Markup {
  return html`<section class="panel photo">
    <span class="avatar" id="acc-photo">${portrait(user, profile)}</span>
    <div>
      <div class="acts">
        <button type="button" class="btn quiet" data-do="choosePhoto">Change photo</button>
        <button type="button" class="btn bare" data-do="removePhoto"${!profile.avatar_url && html` hidden`}>Remove</button>
        <input type="file" id="acc-file" accept="image/*" aria-label="Photo" hidden>
      </div>
      <p class="note">JPG or PNG, up to 3 MB.</p>
      ${message('photo')}
    </div>
  </section>`
}

/**
 * An empty avatar_url counts as no photo, as null does, and gives the initials, for which the
 * e-mail address is handed over along with the name.
 */
export function portrait(user: User, { full_name, avatar_url }: Profile): Markup {
  return avatar_url ? html`<img src="${avatar_url}" alt="Your photo">` : html`${initials(full_name, user.email)}`
}

/**
 * A date input accepts only the form yyyy-mm-dd as its value and shows blank for others, so dob
 * must arrive that way. A missing sms_consent leaves the box unticked: consent is never assumed.
 */
function profileBox({ full_name, phone, dob, sms_consent }: Profile): Markup {
  return html`<section class="panel">
    <h2>Profile</h2>
    <div class="fields">
      <div class="field"><label for="acc-name">Full name</label><input id="acc-name" autocomplete="name" value="${full_name}"></div>
      <div class="field"><label for="acc-phone">Phone</label><input id="acc-phone" type="tel" autocomplete="tel" placeholder="e.g. +1 604 555 0142" value="${phone}"></div>
      <div class="field"><label for="acc-dob">Date of birth</label><input id="acc-dob" type="date" autocomplete="bday" value="${dob}"></div>
    </div>
    <label class="tick"><input type="checkbox" id="acc-sms"${sms_consent && html` checked`}><span>Text me work updates — shift &amp; task alerts to my phone. Msg &amp; data rates may apply; reply STOP anytime. <small class="muted">(Turn this off here whenever you like.)</small></span></label>
    <div class="acts"><button type="button" class="btn" data-do="saveProfile">Save profile</button> ${message('profile')}</div>
  </section>`
}

/**
 * The button's words follow social, the password field follows byEmail. Social only: "Add / update
 * email" and no password asked. E-mail only: "Update email" with the password. Both: "Add / update
 * email" with the password.
 */
function emailBox(user: User): Markup {
  const { social, byEmail, provider } = waysIn(user)
  return html`<section class="panel">
    <h2>Sign-in email</h2>
    <p class="note">${
      social
        ? html`You sign in with <b>${provider}</b>. Add or confirm an email here, then set a password below, to <b>also</b> sign in directly with your email.`
        : 'The email you use to sign in. Changing it sends a confirmation link to the new address.'
    }</p>
    <div class="fields">
      <div class="field"><label for="acc-email">Email</label><input id="acc-email" type="email" autocomplete="email" value="${user.email}"></div>
      ${byEmail && presentPassword('acc-email-pass')}
    </div>
    <div class="acts"><button type="button" class="btn quiet" data-do="updateEmail">${social ? 'Add / update email' : 'Update email'}</button> ${signInAgain('email')} ${message('email')}</div>
  </section>`
}

function passwordBox(user: User): Markup {
  const { social, byEmail, provider } = waysIn(user)
  // True only for someone who has no e-mail sign-in yet. They read "Set password" and get no field
  // for a present one; a person with both ways reads "Change password" and must enter it.
  const first = social && !byEmail
  return html`<section class="panel">
    <h2>Password</h2>
    <p class="note">${
      first
        ? `Set a password to sign in with your email + password (in addition to ${provider}).`
        : 'Choose a new password. Use at least 8 characters.'
    }</p>
    <div class="fields">
      ${byEmail && presentPassword('acc-pass-now')}
      <div class="field"><label for="acc-pass">New password</label><input id="acc-pass" type="password" autocomplete="new-password"></div>
      <div class="field"><label for="acc-pass2">Confirm password</label><input id="acc-pass2" type="password" autocomplete="new-password"></div>
    </div>
    <div class="acts"><button type="button" class="btn quiet" data-do="changePassword">${first ? 'Set password' : 'Change password'}</button> ${signInAgain('password')} ${message('password')}</div>
  </section>`
}

/** An unlocked phone on a table doesn't know it. */
function presentPassword(id: string): Markup {
  // The id is passed in because the e-mail and password boxes can both hold this field at once,
  // and the label finds its input by that id.
  return html`<div class="field"><label for="${id}">Present password</label><input id="${id}" type="password" autocomplete="current-password"></div>`
}

/**
 * Drawn hidden in both boxes. The two buttons share one action name, so only the ids,
 * acc-email-again and acc-password-again, tell them apart.
 */
function signInAgain(of: string): Markup {
  return html`<button type="button" class="btn quiet" id="acc-${of}-again" data-do="signInAgain" hidden>Sign in with Google again</button>`
}

/**
 * Empty but present from the start, since screen readers announce text reliably only when it is
 * put into a status region that already exists. "photo" gives acc-photo-msg, distinct from the
 * avatar's acc-photo.
 */
function message(of: string): Markup {
  return html`<span class="msg" id="acc-${of}-msg" role="status"></span>`
}
