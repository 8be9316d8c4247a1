import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { entered } from '../../shell/sign-in/fields'

interface Profile {
  opt_in: boolean
  region: string | null
  website: string | null
  specialties: string | null
  bio: string | null
  verified: boolean
}

const FIELDS = {
  region: 'ag-dir-region',
  website: 'ag-dir-website',
  specialties: 'ag-dir-spec',
  bio: 'ag-dir-bio',
} as const

/** What the form said when it was filled. */
let shown: ReturnType<typeof profileIn>

const profileIn = () => ({
  p_opt_in: $<HTMLInputElement>('ag-dir-optin')!.checked,
  p_region: entered(FIELDS.region),
  p_website: entered(FIELDS.website),
  p_bio: entered(FIELDS.bio),
  p_specialties: entered(FIELDS.specialties),
})

/** How the firm presents itself to businesses that look for a bookkeeper. */
export async function startDirectory(): Promise<void> {
  $('ag-dir')!.hidden = false
  onSubmit('ag-dir-form', save)
  const { data, error } = await supa.rpc('my_directory_profile')
  // Saving an empty form would take the firm out of the directory.
  if (error)
    return say(
      'ag-dir-msg',
      "Your directory profile could not be loaded, so it can't be changed now. Reload to try again.",
      'err',
    )
  const profile = data as unknown as Profile
  $<HTMLInputElement>('ag-dir-optin')!.checked = profile.opt_in
  for (const [name, field] of Object.entries(FIELDS)) {
    $<HTMLInputElement>(field)!.value = profile[name as keyof typeof FIELDS] ?? ''
  }
  shown = profileIn()
  $('ag-dir-form')!.querySelector('fieldset')!.disabled = false
  if (!profile.verified)
    say('ag-dir-msg', 'Set this up now — your firm appears publicly once your business is verified.')
}

async function save(): Promise<void> {
  say('ag-dir-msg', 'Saving…')
  const profile = profileIn()
  // The rest may have been changed on another page since.
  const { error } = await supa.rpc('set_my_directory_profile', changesTo(shown, profile))
  if (error) return say('ag-dir-msg', `Couldn't save: ${explain(error.message)}`, 'err')
  shown = profile
  say('ag-dir-msg', '✓ Saved — your public directory profile is updated.', 'ok')
}
