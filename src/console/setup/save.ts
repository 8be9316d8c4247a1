import { supa } from '../../core/client'
import { untilGone } from '../../core/page'
import { leaveNotice } from '../../shell/notice'
import { answerInTime } from '../reading'
import { CREDENTIALS, toSave } from './answers'
import type { Setup } from './setup'

/** Stores all answers and opens the console anew with them. Answers only when that failed, and why. */
export async function save({ answers, lang, country }: Setup): Promise<string | undefined> {
  const { error } = await answerInTime(supa.rpc('save_business_setup', { p: toSave(answers, lang, country) }))
  if (error) return error.message
  if (!(await sendCredentials(answers))) {
    leaveNotice('Your setup is saved, but not every photo that you attached to it.')
  }
  window.location.reload()
  await untilGone()
}

/** The numbers are stored by now, so that only a photo can get lost. */
async function sendCredentials({ photos, ...answers }: Setup['answers']): Promise<boolean> {
  let complete = true
  for (const kind of CREDENTIALS) {
    const number = answers[`${kind}_no`]
    const photo = photos[kind]
    if (!number.trim() && !photo) continue
    const { error } = await supa.rpc('save_business_credential', {
      p_kind: kind,
      p_number: number || null,
      p_photo: photo ?? null,
      p_note: null,
    })
    if (error && photo) complete = false
  }
  return complete
}

/** Lets the owner go to work with nothing stored, and keeps why for those who will help. It isn't asked by itself again. */
export async function goOnWithout(reason = ''): Promise<void> {
  await answerInTime(supa.rpc('business_setup_bypass', { p_note: (reason || 'save failed').slice(0, 200) }))
}
