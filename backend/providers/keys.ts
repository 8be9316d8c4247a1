import { createECDH } from 'node:crypto'
import type { SecretName } from './secrets'

/** What belongs to a private key of the P-256 curve, as push services know it. Nothing when it is none. */
export function publicKeyOf(key: string): string | null {
  try {
    const pair = createECDH('prime256v1')
    pair.setPrivateKey(key, 'base64url')
    return pair.getPublicKey('base64url')
  } catch {
    return null
  }
}

/** Why a key can't be the one that it was set as, as far as its form tells. */
export function faultOf(name: SecretName, key: string): string | null {
  if (name === 'VAPID_PRIVATE_KEY' && !(/^[\w-]{43}$/.test(key) && publicKeyOf(key))) {
    return 'This is no VAPID private key: those have 43 letters and digits.'
  }
  if (name === 'STRIPE_SECRET_KEY' && !/^[sr]k_/.test(key)) {
    return 'This is no secret key of Stripe: those begin with sk_ or rk_. The one that begins with pk_ takes no payments.'
  }
  return null
}
