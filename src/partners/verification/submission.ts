/*
 * Checks the form, stores both IDs and the video, and then submits their paths for review. The
 * video is stored twice, as it came and as a copy that browsers can play. What is missing is said
 * on the form and answered with false, while a failed upload or submission throws to the caller.
 * Stored files are remembered while the page is open, so that another try can go on from there.
 */
import { supa } from '../../core/client'
import { isConnectionLost } from '../../core/failure'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { openedFor, personOnDevice } from '../../core/person'
import { entered } from '../../shell/sign-in/fields'
import { storePaper } from '../papers'
import type { PapersForm } from './papers-form'
import { affTranscodeVideo } from './review-copy'

/**
 * Both are optional because they exist on the namespace only once this module has run.
 */
declare module '../../core/namespace' {
  interface Namespace {
    affUploadKyc?: typeof affUploadKyc
    affTranscodeVideo?: typeof affTranscodeVideo
  }
}

/** What the file store takes. */
const LARGEST_VIDEO = 60 * 1024 * 1024

/** Files that are stored already, by their key: when the connection drops, a long upload doesn't begin anew. */
const arrived = new Map<string, { file: File; path: string }>()

const chosen = (id: string) => $<HTMLInputElement>(id)!.files?.[0]
const kind = (id: string) => $<HTMLSelectElement>(id)!.value

/** Stores a paper that shows who a partner is. Answers where. */
function affUploadKyc(partner: string, file: File, key: string): Promise<string> {
  return storePaper('kyc-docs', partner, key, file)
}

/** Sends what the form holds for review. False when something is missing, which the form says. */
export async function sendPapers({ line, noVideo, partner = openedFor }: PapersForm): Promise<boolean> {
  const [name, born, country] = [entered('k-name'), entered('k-dob'), entered('k-country')]
  const [first, second, video] = [chosen('k-id1'), chosen('k-id2'), chosen('k-video')]
  const missing = (text: string) => {
    say(line, text, 'err')
    return false
  }
  // Somebody else may have signed in from another tab.
  if (!partner || partner !== personOnDevice()?.id) return missing('Please sign in again.')
  // The checks stop at the first gap, so the form names one thing at a time and nothing is
  // uploaded before all have passed.
  if (!name) return missing('Enter your legal full name.')
  if (!born) return missing('Enter your date of birth.')
  if (!country) return missing('Enter your country of residence.')
  if (!first || !second) return missing('Please attach BOTH government photo IDs.')
  if (!video) return missing(noVideo)
  if (video.size > LARGEST_VIDEO) return missing('Your video is over 60 MB — please record a shorter clip.')

  say(line, 'Uploading your documents… this can take a moment.')
  // One upload follows the other, so if the second drops, the first is already remembered.
  const p_id1_path = await store(partner, 'id1', first)
  const p_id2_path = await store(partner, 'id2', second)
  // This path isn't submitted: the request below names the copy.
  await store(partner, 'video_original', video)
  say(line, 'Uploading your documents… converting video for review compatibility, this can take a moment.')
  // The arguments are worked out first, so the copy is made and stored before the request leaves.
  const { error } = await supa.rpc('submit_affiliate_kyc', {
    p_legal_name: name,
    p_dob: born,
    p_country: country,
    p_id1_type: kind('k-id1type'),
    p_id1_path,
    p_id2_type: kind('k-id2type'),
    p_id2_path,
    p_video_path: await store(partner, 'video', video, affTranscodeVideo),
  })
  if (!error) return true
  // After a lost connection the stored files are kept for the next try. Any other refusal forgets
  // them, and all four are uploaded anew.
  if (!isConnectionLost(error.message)) arrived.clear()
  throw error
}

async function store(
  partner: string,
  key: string,
  file: File,
  prepare: (file: File) => File | Promise<File> = (file) => file,
): Promise<string> {
  // The comparison is with the file as it was chosen, not as it was prepared. A retry thus skips
  // the conversion too, while another file under the same key is uploaded.
  const known = arrived.get(key)
  if (known?.file === file) return known.path
  const path = await affUploadKyc(partner, await prepare(file), key)
  // Reached only when the upload succeeded, so a failed one leaves no entry behind.
  arrived.set(key, { file, path })
  return path
}

publish({ affUploadKyc, affTranscodeVideo })
