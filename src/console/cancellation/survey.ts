/*
 * Asks people who have cancelled for their reason. The database says whether the question is due,
 * a dialog takes the answer, and every way of answering ends in one function that closes the
 * dialog and sends a text.
 */
import { supa } from '../../core/client'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'

declare module '../../core/namespace' {
  interface Namespace {
    _churnSurvey?: typeof churnSurvey
  }
}

const REASONS = [
  'Too expensive',
  'Not using it enough',
  'Missing features I needed',
  'Switched to another tool',
  'Business closed or paused',
  'Other',
]

/** Asks somebody who cancelled why, once. */
async function churnSurvey(): Promise<void> {
  try {
    const { data } = await supa.rpc('churn_survey_needed')
    // A failed call brings no true and so asks nothing. The look for the dialog keeps a second
    // call from opening another on top.
    if (data === true && !$('churn-survey')) ask()
  } catch {
    // Another visit will do.
  }
}

function ask(): void {
  const dialog = showModal(html`<form class="dlg">
    <h2>Sorry to see you go</h2>
    <p class="note">Your subscription was canceled. Mind telling us why? It genuinely helps us improve.</p>
    <fieldset class="field reasons"><legend class="sr">Reason</legend>
      ${REASONS.map((reason) => html`<label class="tick"><input type="radio" name="reason" value="${reason}"> ${reason}</label>`)}
    </fieldset>
    <div class="field"><label for="churn-more">Anything else? (optional)</label>
      <textarea id="churn-more" name="more" rows="3" maxlength="1500"></textarea></div>
    <footer><button type="button" class="btn quiet" data-cancel>Skip</button><button class="btn">Send</button></footer>
  </form>`)
  dialog.id = 'churn-survey'
  // A press beside it is no answer.
  dialog.setAttribute('closedby', 'closerequest')
  // The bare then() is needed: a Supabase call is sent only once something waits for it.
  const answer = (reason: string) => {
    dialog.close()
    // Nobody waits until it is kept; if it gets lost, the next visit asks again.
    supa.rpc('set_my_churn_reason', { p_reason: reason }).then()
  }
  // Skipping stores a text too, so it counts as an answer.
  dialog.querySelector('[data-cancel]')!.addEventListener('click', () => answer('(declined to say)'))
  dialog.querySelector('form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    const given = new FormData(event.target as HTMLFormElement)
    // With no reason ticked the first part is null, and an empty remark is '', so both fall out.
    // "Other" with " Sold the mowers " becomes "Other — Sold the mowers"; with neither, the fixed
    // text is sent.
    const parts = [given.get('reason'), String(given.get('more')).trim()]
    answer(parts.filter(Boolean).join(' — ') || '(no reason given)')
  })
}

publish({ _churnSurvey: churnSurvey })
