import { draw, html } from '../../core/html'
import { GLOBE } from './globe'

const CLASS = 'wf-translating'

/** A small sign that translations are on their way. It lets every touch through. */
export function showBusy(): void {
  if (document.querySelector(`.${CLASS}`)) return
  const pill = document.createElement('div')
  pill.className = CLASS
  pill.dataset.noTr = ''
  pill.ariaHidden = 'true'
  draw(pill, html`<i></i>${GLOBE}🌐`)
  document.body.append(pill)
}

export function hideBusy(): void {
  document.querySelector(`.${CLASS}`)?.remove()
}
