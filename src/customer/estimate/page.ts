import { optionLabel } from '../../business/estimate-options'
import { invMoney } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Answer, CustomerClient } from '../backend'
import { hideBrokenImages, wearAccent } from '../company'
import { content, openLink } from '../link'
import { estimateView, type SharedEstimate } from './offer'
import { askToSign, prepareSigning, readSigned } from './signing'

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
  void client.rpc('shared_doc_viewed', { tok: token })
  wearAccent(estimate.company ?? {})
  const show = () => {
    draw(content, estimateView(estimate))
    prepareSigning(content)
    showPhotos(client, token)
  }
  show()

  /** Sends an answer. Once it is recorded the page shows it; until then it stays as it is. */
  const send = async (
    button: HTMLButtonElement,
    answer: () => Promise<Answer<unknown>>,
    given: Partial<SharedEstimate>,
    failure: string,
  ) => {
    const buttons = [...content.querySelectorAll('button')]
    const label = button.textContent
    for (const other of buttons) other.disabled = true
    button.textContent = 'Saving…'
    const { data } = await answer()
    if (data === true) {
      Object.assign(estimate, given)
      show()
      return window.scrollTo(0, 0)
    }
    for (const other of buttons) other.disabled = false
    button.textContent = label
    window.alert(failure)
  }

  const choose = async (button: HTMLButtonElement, opt: number) => {
    const option = estimate.options![opt]!
    const signed = await askToSign(`Confirm your selection: ${optionLabel(option, opt)} (${invMoney(option.amount)})?`)
    if (!signed) return
    const answer = () => client.rpc('estimate_choose', { tok: token, opt, ...signed })
    await send(button, answer, { chosen_option: opt }, "Sorry, we couldn't save your choice. Please try again.")
  }

  const respond = async (button: HTMLButtonElement, action: 'accept' | 'decline') => {
    if (action === 'decline' && !window.confirm('Decline this estimate?')) return
    const answer = () => client.rpc('estimate_respond', { tok: token, action, ...readSigned(content) })
    const status = action === 'accept' ? 'accepted' : 'declined'
    await send(button, answer, { status }, "Sorry, we couldn't save that. Please try again.")
  }

  content.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    const { choose: place, accept, decline } = button.dataset
    if (place !== undefined) choose(button, Number(place))
    else if (accept !== undefined) respond(button, 'accept')
    else if (decline !== undefined) respond(button, 'decline')
  })
}

/** They come by addresses that are good for an hour. */
async function showPhotos(client: CustomerClient, token: string): Promise<void> {
  const list = $('photos')
  if (!list) return
  const { data } = await client.invoke<{ photos?: string[] }>('estimate-photos', { token })
  const photos = data?.photos ?? []
  draw(
    list,
    html`${photos.map((photo, place) => html`<li><a href="${photo}" target="_blank" rel="noopener"><img src="${photo}" alt="Photo ${place + 1} of ${photos.length}"></a></li>`)}`,
  )
}
