/*
 * Checks the form, registers the account and tries to sign it in at once. Nothing is stored or
 * sent until missing() answers null. The firm's details then go two ways: as metadata with the
 * registration, and as a settings row once signInFirst() names a user. Somebody invited takes
 * neither way, and registers with the invitation's data and a name.
 */
import { supa } from '../../core/client'
import { $, say } from '../../core/page'
import { trackSignup } from '../conversion'
import { cleanCode } from '../referral/code'
import { storeTypedCode } from '../referral/store'
import { credentials, entered } from './fields'
import { firstSettings } from './first-settings'
import { signInFirst } from './form'
import { invitation, invited } from './invitation'

/** Makes the account and signs it in; false while something is missing or the e-mail waits for its confirmation. */
export async function signUp(): Promise<boolean> {
  const country = entered('country')
  // Outside Canada a province left in its field doesn't count: "France" gives an empty string
  // here, and the region is taken in its place further down.
  const province = country === 'Canada' ? entered('province') : ''
  const problem = missing(country, province)
  if (problem) {
    $(problem.field)?.focus()
    say('msg', problem.text, 'err')
    return false
  }
  const code = cleanCode(entered('ref_code'))
  if (code) storeTypedCode(code)

  const business = entered('business')
  const firm = { full_name: entered('full_name') || null, business, country, province: province || entered('region') }
  const { data, error } = await supa.auth.signUp({
    ...credentials(),
    options: {
      data: invitation ? { ...invited, full_name: entered('full_name') } : firm,
      emailRedirectTo: `${window.location.origin}/app/`,
    },
  })
  // Thrown before the sign-up is tracked, so a refused registration isn't counted, and false keeps
  // its two meanings for the caller.
  if (error) throw error
  trackSignup('email')

  const user = await signInFirst()
  // For an address that had an account already the answer names nobody: its settings stay as they are.
  if (user && data.user?.id === user.id && !invitation) {
    const settings = firstSettings(user.id, {
      business_name: business,
      country,
      province: province || entered('region'),
      address: entered('addr_street'),
      city: entered('addr_city'),
      postal_code: entered('addr_postal'),
    })
    await supa.from('client_settings').upsert(settings, { onConflict: 'client_id' })
  }
  return Boolean(user)
}

function missing(country: string, province: string): { field: string; text: string } | null {
  if (!$<HTMLInputElement>('agree')?.checked) {
    return {
      field: 'agree',
      text: 'Please agree to the Terms of Service and Privacy Policy to create your account.',
    }
  }
  // Somebody invited passes without a province, because neither the firm's metadata nor its
  // settings are written for them.
  if (country === 'Canada' && !province && !invitation) {
    return {
      field: 'province',
      text: 'Please choose your province — it sets up your GST/PST so your first invoice is right.',
    }
  }
  return null
}
