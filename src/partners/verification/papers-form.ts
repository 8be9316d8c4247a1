import { busy } from '../../core/busy'
import { explain } from '../../core/failure'
import { $, say } from '../../core/page'

/** How a page that holds the form for a partner's papers speaks to them. */
export interface PapersForm {
  /** Where the form says what is going on. */
  line: string
  /** Asks for the video when it is missing. */
  noVideo: string
  /** Who signed in on the page itself. */
  partner?: string | undefined
  /** The papers wait for their review. */
  sent(): unknown
}

/** Lets the form send the papers. What it needs for that comes once somebody does. */
export function takePapers(form: PapersForm): void {
  const button = $<HTMLButtonElement>('k-submit')
  button?.form?.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(button, () => send(form))
  })
}

async function send(form: PapersForm): Promise<void> {
  try {
    const { sendPapers } = await import('./submission')
    if (await sendPapers(form)) await form.sent()
  } catch (error) {
    const { message = 'upload failed' } = error as Error
    const why = /^mime type/.test(message) ? 'one of the files is no photo, PDF or video.' : explain(message)
    say(form.line, `Couldn't submit: ${why}`, 'err')
  }
}
