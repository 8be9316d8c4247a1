/*
 * Opens an estimate by its link, draws it and sends the customer's answer to the backend. One
 * click listener serves all buttons: choosing and declining go through a dialog, accepting is sent
 * directly. All three end in `record`, which updates the shared `estimate` and redraws, or returns
 * the text of the failure. Each answer carries the version in `estimate`, so that object has to
 * match what is on screen.
 */
import { optionLabel } from '../../business/estimate-options'
import { busy } from '../../core/busy'
import { invMoney } from '../../core/format'
import { draw, html } from '../../core/html'
import { $, say } from '../../core/page'
import type { Answer, PlainClient } from '../../core/plain-client'
import { ask } from '../ask'
import { hideBrokenImages, wear } from '../company'
import { content, openLink, showNotice } from '../link'
import { estimateView, type SharedEstimate } from './offer'
import { prepareSigning, readSigned, signingFields } from './signing'

const TEXTS = {
  invalid: 'This estimate link is invalid.',
  notFound: 'Sorry, this estimate could not be found. The link may have expired.',
}

/** An estimate that a business sent, and its customer's answer. */
export async function openEstimate(): Promise<void> {
  hideBrokenImages(content)
  const opened = await openLink<SharedEstimate>(TEXTS, (client, token) => client.rpc('estimate_public', { tok: token }))
  if (!opened) return
  const { client, token, found: estimate } = opened
  // Not awaited: the customer sees the estimate without waiting for this call.
  void client.rpc('shared_doc_viewed', { tok: token })
  wear(estimate.company ?? {})
  // Drawing creates a new canvas and an empty list of photos, so both have to be set up again each
  // time.
  const show = (isRewritten = false) => {
    draw(content, estimateView(estimate, isRewritten))
    prepareSigning(content)
    showPhotos(client, token)
  }
  show()

  /** Shows an answer once it is recorded; until then the page stays as it is. Tells what went wrong. */
  const record = async (answer: Promise<Answer<unknown>>, given: Partial<SharedEstimate>, failure: string) => {
    const isRecorded = (await answer).data === true
    if (!isRecorded) {
      // Anything but `true` leaves open what happened, so the estimate is read again before the
      // customer is told.
      const { data, error } = await client.rpc('estimate_public', { tok: token })
      // The office has deleted it.
      if (!data && !error) return void showNotice(TEXTS.notFound)
      // An earlier try whose answer got lost may have arrived, or the office has written something else meanwhile.
      if (!data || JSON.stringify(data) === JSON.stringify(estimate)) return failure
      given = data
    }
    // Changed in place, since the functions below hold on to this same object and take the next
    // version from it.
    Object.assign(estimate, given)
    // If an earlier acceptance had arrived after all, the customer still reads the thanks: the
    // flag matters only while the estimate is open or when it was invoiced.
    show(!isRecorded)
    window.scrollTo(0, 0)
  }

  const choose = (opt: number) => {
    const option = estimate.options![opt]!
    const dialog = ask({
      question: `Confirm your selection: ${optionLabel(option, opt)} (${invMoney(option.amount)})?`,
      verb: 'Confirm',
      fields: signingFields,
      record(signed) {
        // Reads the fields of the dialog, not of the page, which has its own set when there is one
        // option.
        const agreed = { tok: token, opt, p_version: estimate.version, ...readSigned(signed) }
        const answer = client.rpc('estimate_choose', agreed)
        return record(answer, { chosen_option: opt }, "Sorry, we couldn't save your choice. Please try again.")
      },
    })
    // Has to follow `ask`, which creates the canvas.
    prepareSigning(dialog)
  }

  // With several options the page has no signing fields, so a decline goes out with an empty name
  // and no signature.
  const respond = (action: 'accept' | 'decline') => {
    const status = action === 'accept' ? 'accepted' : 'declined'
    const agreed = { tok: token, action, p_version: estimate.version, ...readSigned(content) }
    const answer = client.rpc('estimate_respond', agreed)
    return record(answer, { status }, "Sorry, we couldn't save that. Please try again.")
  }

  // `respond` gives undefined once the answer is recorded, which becomes an empty message.
  const accept = async () => say('answer-msg', (await respond('accept')) ?? '', 'err')

  content.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    // `data-accept` and `data-decline` have no value and read as '', so they are compared with
    // undefined.
    const { choose: place, accept: accepts, decline } = button.dataset
    if (place !== undefined) choose(Number(place))
    else if (accepts !== undefined) busy(button, accept, 'Saving…')
    else if (decline !== undefined) {
      ask({ question: 'Decline this estimate?', verb: 'Decline', danger: true, record: () => respond('decline') })
    }
  })
}

/** They come by addresses that are good for an hour. */
async function showPhotos(client: PlainClient, token: string): Promise<void> {
  // The list is drawn only for a photo count above 0; without it nothing is requested.
  const list = $('photos')
  if (!list) return
  const { data } = await client.invoke<{ photos?: string[] }>('estimate-photos', { token })
  if (!data)
    return draw(list, html`<li class="muted">The photos could not be loaded. Reload the page to see them.</li>`)
  const { photos = [] } = data
  draw(
    list,
    html`${photos.map((photo, place) => html`<li><a href="${photo}" target="_blank" rel="noopener"><img src="${photo}" alt="Photo ${place + 1} of ${photos.length}"></a></li>`)}`,
  )
}
