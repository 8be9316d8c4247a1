/*
 * Holds the account panel's rules as functions that touch neither page nor network. The checks for
 * photo, e-mail and password share one convention: a sentence to show when something is wrong,
 * null when the value may go on.
 */
import type { User } from '@supabase/supabase-js'

export interface Profile {
  full_name?: string | null
  phone?: string | null
  dob?: string | null
  role?: string | null
  is_agency?: boolean | null
  avatar_url?: string | null
  sms_consent?: boolean | null
}

const ROLES = new Map([
  ['super_admin', 'Super-admin'],
  ['admin', 'Admin'],
  ['worker', 'Worker'],
])

export function roleLabel({ role, is_agency }: Profile): string {
  return is_agency ? 'Agent' : (ROLES.get(role ?? '') ?? 'Account holder')
}

/** How the account signs in: through Google or another provider, with e-mail and password, or both ways. */
export function waysIn({ app_metadata, identities }: Pick<User, 'app_metadata' | 'identities'>) {
  // A missing provider is read as e-mail, so such an account gets the password sign-in.
  const provider = app_metadata?.provider ?? 'email'
  return {
    social: provider !== 'email',
    byEmail: provider === 'email' || Boolean(identities?.some((identity) => identity.provider === 'email')),
    provider: provider.charAt(0).toUpperCase() + provider.slice(1),
  }
}

export function initials(name?: string | null, email?: string | null): string {
  const text = name?.trim() || email || '?'
  // Spreading splits by code points, so a first character outside the basic range isn't cut in
  // half. The "?" above makes sure there is one.
  return [...text][0]!.toUpperCase()
}

/** Every photo gets a path of its own, so that no browser shows an older one. */
export function photoPath(user: string, fileName: string, now = Date.now()): string {
  // "Me at work.JPEG" gives "jpeg"; whatever isn't a plain letter or digit is dropped, so no slash
  // can get into the path.
  const extension = fileName
    .split('.')
    .pop()!
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
  return `${user}/avatar_${now}.${extension || 'jpg'}`
}

const LARGEST_PHOTO = 3 * 1024 * 1024

export function photoProblem({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!type.startsWith('image/')) return 'Please choose an image file.'
  return size > LARGEST_PHOTO ? 'Image must be under 3 MB.' : null
}

export function emailProblem(email: string): string | null {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? null : 'Enter a valid email.'
}

export function passwordProblem(password: string, again: string): string | null {
  // Counts UTF-16 units, so an emoji can count as two.
  if (password.length < 8) return 'Use at least 8 characters.'
  return password === again ? null : "The two passwords don't match."
}
