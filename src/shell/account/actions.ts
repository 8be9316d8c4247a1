/*
 * Builds the handlers behind the buttons of the account panel, around one client, one user and one
 * profile they share. Input is checked first, and a problem ends in refuse, which names it and
 * moves the focus. Otherwise report runs the work and shows its progress and outcome. After a
 * successful write the shared profile is brought up to date, because the next save is compared
 * with it. Saving the profile and changing the photo need a profile that was read; e-mail and
 * password work without one.
 */
import type { User } from '@supabase/supabase-js'
import { busy } from '../../core/busy'
import { changesTo } from '../../core/changes'
import type { Client } from '../../core/client'
import { copyText } from '../../core/copy'
import { explain } from '../../core/failure'
import { draw } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say, untilGone } from '../../core/page'
import { lastingAddress } from '../../core/stored-file'
import { setPassword } from '../new-password'
import { emailProblem, type Profile, passwordProblem, photoPath, photoProblem } from './facts'
import { portrait, profileArea } from './panel'
import { readProfile } from './profile'

type Outcome = { error: { message: string; code?: string } | null }

/** What the buttons of the panel do. Each reports in the line beside it. */
export function actionsOf(client: Client, user: User, profile: Profile | null) {
  // An update that matches no row comes back with empty data and no error, so that case is turned
  // into an error here. After a real error data is null, and the error passes through as it is.
  async function writeProfile(fields: Partial<Omit<Profile, 'role' | 'is_agency'>>): Promise<Outcome> {
    const { data, error } = await client.from('profiles').update(fields).eq('id', user.id).select('id')
    return { error: data?.length === 0 ? { message: 'your account can’t be changed now.' } : error }
  }

  // The database comes first: the remembered profile, the portrait and the Remove button change
  // only after the write succeeded.
  async function keepPhoto(avatar_url: string | null): Promise<Outcome> {
    const outcome = await writeProfile({ avatar_url })
    if (outcome.error) return outcome
    Object.assign(profile!, { avatar_url })
    draw($('acc-photo'), portrait(user, profile!))
    document.querySelector<HTMLElement>('[data-do="removePhoto"]')!.hidden = !avatar_url
    return outcome
  }

  // The file goes up before the profile points to it. If the upload fails, the profile keeps the
  // photo it had.
  async function upload(photo: File): Promise<Outcome> {
    const path = photoPath(user.id, photo.name)
    const bucket = client.storage.from('avatars')
    const { error } = await bucket.upload(path, photo, { upsert: true, contentType: photo.type })
    if (error) return { error }
    const { publicUrl } = bucket.getPublicUrl(path).data
    if (!publicUrl) return { error: { message: "Couldn't get the image URL — please try again." } }
    return keepPhoto(lastingAddress(publicUrl))
  }

  return {
    /** Reads the profile again; what was typed into the other boxes stays. */
    reloadProfile: (button: HTMLButtonElement) =>
      busy(button, async () => {
        // Replaces the variable all handlers share, so a later save compares with what was read
        // just now.
        profile = await readProfile(client, user.id)
        draw($('acc-profile'), profileArea(user, profile))
      }),

    async copyAlias() {
      const alias = $('acc-alias')!
      // Selected before copying, so that Ctrl+C works at once when the copying is refused.
      getSelection()?.selectAllChildren(alias)
      const copied = await copyText(alias.textContent ?? '')
      say('acc-alias-msg', copied ? 'Copied ✓' : 'Press Ctrl+C', copied ? 'ok' : '')
    },

    async copyReferral(button: HTMLButtonElement) {
      const field = $<HTMLInputElement>('acc-referral')!
      field.select()
      if (!(await copyText(field.value))) return
      button.textContent = 'Copied ✓'
      setTimeout(() => (button.textContent = 'Copy link'), 1800)
    },

    choosePhoto: () => $('acc-file')!.click(),

    async takePhoto() {
      const picker = $<HTMLInputElement>('acc-file')!
      const photo = picker.files?.[0]
      if (!photo) return
      const problem = photoProblem(photo)
      if (problem) say('acc-photo-msg', problem, 'err')
      else await report('acc-photo-msg', 'Uploading…', () => upload(photo), 'Photo updated ✓')
      // A browser reports no change when the same file is picked twice in a row. Emptying the
      // picker lets somebody try the same photo again.
      picker.value = ''
    },

    removePhoto: () => report('acc-photo-msg', 'Removing…', () => keepPhoto(null), 'Photo removed.'),

    saveProfile(button: HTMLButtonElement) {
      const fields = {
        full_name: entered('acc-name'),
        phone: entered('acc-phone') || null,
        dob: entered('acc-dob') || null,
        sms_consent: $<HTMLInputElement>('acc-sms')!.checked,
      }
      // The rest may have been changed elsewhere since the profile was read.
      const store = async () => {
        // If only the phone was edited, only the phone is sent. With nothing edited no request is
        // made, and the line still says "Saved ✓".
        const changes = changesTo<Profile>(profile!, fields)
        if (!Object.keys(changes).length) return { error: null }
        const outcome = await writeProfile(changes)
        // Without this, the next save would compare with the old values and send these changes
        // again, over anything written elsewhere in between.
        if (!outcome.error) Object.assign(profile!, changes)
        return outcome
      }
      return report('acc-profile-msg', 'Saving…', store, 'Saved ✓', button)
    },

    updateEmail(button: HTMLButtonElement) {
      const email = entered('acc-email')
      // For an address that stays the same nobody sends a link.
      const same = email.toLowerCase() === user.email?.toLowerCase()
      const problem = same ? 'This is your sign-in email already.' : emailProblem(email)
      if (problem) return refuse('acc-email-msg', problem, 'acc-email')
      const present = $<HTMLInputElement>('acc-email-pass')
      // When the panel has no such box, the value is undefined and the check passes; only a box
      // that is there and empty is refused.
      if (present?.value === '') return refuse('acc-email-msg', NO_PROOF, 'acc-email-pass')
      const change = async () => {
        const outcome = await client.auth.updateUser({ email, current_password: present?.value })
        // Cleared only on success, so that after a failure the password needn't be typed again.
        if (present && !outcome.error) present.value = ''
        return outcome
      }
      const done = `Check ${email} and click the confirmation link to finish.`
      return report('acc-email-msg', 'Saving…', change, done, button)
    },

    async changePassword(button: HTMLButtonElement) {
      // Read as typed, without the trimming other boxes get: a space may be part of a password.
      const [password, again] = ['acc-pass', 'acc-pass2'].map((id) => $<HTMLInputElement>(id)!)
      const problem = passwordProblem(password!.value, again!.value)
      // The focus goes to the box at fault: the first for a password that is too short, the second
      // when the two differ.
      if (problem) return refuse('acc-password-msg', problem, password!.value.length < 8 ? 'acc-pass' : 'acc-pass2')
      const present = $<HTMLInputElement>('acc-pass-now')
      if (present?.value === '') return refuse('acc-password-msg', NO_PROOF, 'acc-pass-now')
      const change = async () => {
        const outcome = await setPassword(client, password!.value, present?.value)
        if (!outcome.error) for (const field of [password!, again!, present]) if (field) field.value = ''
        return outcome
      }
      const done = 'Password updated ✓ — you can now sign in with your email + password.'
      return report('acc-password-msg', 'Saving…', change, done, button)
    },

    /** Comes back to this panel. */
    async signInAgain(button: HTMLButtonElement) {
      // Other parameters of the present address are kept. The native sign-in takes just the path
      // and query, the browser's redirect the full address.
      const back = new URL(window.location.href)
      back.hash = ''
      back.searchParams.set('goto', 'view-account')
      await busy(button, async () => {
        if (WF.native?.is && WF.nativeGoogleSignIn) return WF.nativeGoogleSignIn(back.pathname + back.search)
        await client.auth.signInWithOAuth({ provider: 'google', options: { redirectTo: back.href } })
        await untilGone()
      })
    },
  }
}

const NO_PROOF = 'Enter your present password, too.'

/**
 * The work starts inside busy, after the line shows that it is under way. An error it returns is
 * explained in that line; one it throws isn't caught here.
 */
async function report(
  line: string,
  doing: string,
  work: () => PromiseLike<Outcome>,
  done: string,
  button?: HTMLButtonElement,
): Promise<void> {
  await busy(button, async () => {
    say(line, doing)
    const { error } = await work()
    if (error) say(line, `That didn't work: ${explain(error.message)}`, 'err')
    else say(line, done, 'ok')
    // Who has no password proves by a fresh sign-in who they are.
    const again = $(line.replace('msg', 'again'))
    // The element is found by name, "acc-email-msg" leading to "acc-email-again", and lines
    // without one are skipped. Any other outcome hides it again, success included.
    if (again) again.hidden = error?.code !== 'reauthentication_needed'
  })
}

function refuse(line: string, problem: string, field: string): void {
  say(line, problem, 'err')
  $(field)?.focus()
}

/**
 * Gives an empty string for an empty box; callers that want null stored turn it into null
 * themselves.
 */
function entered(id: string): string {
  return $<HTMLInputElement>(id)!.value.trim()
}
