import { draw, html, type Markup } from '../../core/html'
import { logOut } from '../../core/log-out'
import { $ } from '../../core/page'
import { leaveFor } from './go-home'

/** Says why somebody isn't let into a console. A phone keeps the other button in the menu, which is for those who are. */
export function turnAway(why: Markup): void {
  draw($('loading'), html`${why} <button type="button" class="mini">Log out</button>`)
  $('loading')!
    .querySelector('button')!
    .addEventListener('click', async () => (await logOut()) && leaveFor('index'))
}
