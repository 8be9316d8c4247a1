import { supa } from '../../core/client'
import { clearCode, storedCode } from './store'

// A partner's, a business's and a homeowner's code look alike: the first procedure that knows the code takes it.
const PROCEDURES = ['attach_referral', 'attach_client_referral', 'attach_homeowner_referral'] as const

/** Credits whoever sent this business. A code that nobody takes stays for the next sign-in; the way in never waits on an error. */
export async function attachReferral(): Promise<void> {
  const code = storedCode()
  if (!code || !supa) return
  try {
    for (const procedure of PROCEDURES) {
      const { data, error } = await supa.rpc(procedure, { p_code: code, p_source: 'app-signin' })
      if (!error && data === true) return clearCode()
    }
  } catch {}
}
