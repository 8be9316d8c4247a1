import { supa } from '../../core/client'
import { clearCode, storedCode } from './store'

// A partner's, a business's and a homeowner's code look alike: the first procedure that knows the code takes it.
const PROCEDURES = ['attach_referral', 'attach_client_referral', 'attach_homeowner_referral'] as const

/** Credits whoever sent this business. A code that nobody takes stays for the next sign-in; the way in never waits on an error. */
export async function attachReferral(): Promise<void> {
  const code = storedCode()
  if (!code || !supa) return
  try {
    const { taken } = await attachCode(code, 'app-signin')
    if (taken) clearCode()
  } catch {}
}

/** Answers which procedure took the code. Whoever types one hears what went wrong; at sign-in the next procedure may know it. */
export async function attachCode(code: string, source: 'app-signin' | 'self-serve') {
  for (const taken of PROCEDURES) {
    const { data, error } = await supa.rpc(taken, { p_code: code, p_source: source })
    if (!error && data === true) return { taken }
    if (error && taken === PROCEDURES[0] && source === 'self-serve') return { failure: error.message }
  }
  return {}
}
