import type { Client } from '../core/client'

/** Whether the last try may have arrived, though its answer didn't. */
let isUnanswered = false

/** Gives the person a new password; `present` is the one they have, where no link from a mail led here. That it is theirs already means, after an unanswered try, that it was stored then. */
export async function setPassword({ auth }: Client, password: string, present?: string) {
  const { error } = await auth.updateUser({ password, current_password: present })
  if (isUnanswered && error?.code === 'same_password') return { error: null }
  isUnanswered = error?.name === 'AuthRetryableFetchError'
  return { error }
}
