/*
 * Shows the office which certificates of its crew have expired or soon will, and on request all of
 * them. Everything is read at once and kept, and the switch between the two only changes what is
 * drawn. The expiry rules decide which rows count as ending, and each row is given its person's
 * name from the firm.
 */
import { supa } from '../../core/client'
import { openPhoto } from '../../core/device/photos'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { type Firm, hasLeft, nameIn } from '../hub/firm'
import { readFirm } from '../hub/reading'
import { expPill, isEnding } from './expiry'
import type { Certificate } from './mine'

/** Whether those that hold for long are shown, too. */
let whole = false

/** What the crews have on file, those that end first on top. */
const certificates = view<{ all: Certificate[]; firm: Firm }>({
  id: 'ox-certs',
  unread: 'The crew certificates could not be loaded.',
  async read(business) {
    // The id settles the order among equal expiry dates, so that pages neither repeat nor skip a
    // row. Certificates without a date come last.
    const [all, firm] = await Promise.all([
      pageAll<Certificate>((from, to) =>
        supa
          .from('worker_certs')
          .select('*')
          .eq('employer', business)
          .order('expires_on', { nullsFirst: false })
          .order('id')
          .range(from, to),
      ),
      readFirm(business),
    ])
    // Dropped here rather than while drawing, so that those who left count in neither the rows nor
    // the sums.
    return { all: all.filter(({ worker }) => !hasLeft(firm, worker)), firm }
  },
  draw({ all, firm }) {
    // Expired ones are in here, too, since their days left are below the limit. With three on
    // file, one expired, one ending in 10 days and one in 90, the line says 3 and 2, and two rows
    // are drawn above a button for all 3.
    const ending = all.filter(({ expires_on }) => isEnding(expires_on))
    const sum = html`${all.length} on file · <span class="${ending.length > 0 && 'late'}">${ending.length} expiring / expired</span>`
    draw($('ox-cert-sum'), all.length ? sum : html``)
    const shown = whole ? all : ending
    const note = (text: Markup | string) => html`<tr data-nohit><td colspan="5">${text}</td></tr>`
    const none = note(
      all.length
        ? 'None expires within 30 days.'
        : 'No certificates added yet — workers add their own from Account settings → My certificates.',
    )
    const more = html`<button type="button" class="btn quiet" data-do="all">▾ Show all ${all.length}</button>`
    draw(
      $('ox-cert-list'),
      html`${shown.length ? shown.map((certificate) => row(certificate, firm)) : none}${shown.length < all.length && note(more)}`,
    )
  },
  blank: () => $('ox-cert-list')?.replaceChildren(),
  respond: {
    // The rows are already held, so drawing them again is enough.
    all() {
      whole = true
      certificates.redraw()
    },
    view(id, { all }) {
      const { photo, name } = all.find((certificate) => certificate.id === id)!
      return openPhoto(photo, name)
    },
  },
})

/**
 * The pill is asked for the office's wording, which says how many days ago a certificate expired.
 */
function row({ id, worker, name, number, expires_on, photo }: Certificate, firm: Firm): Markup {
  return html`<tr data-id="${id}"><td class="ac-title"><b data-no-tr>${nameIn(firm, worker)}</b></td>
    <td class="ac-lead"><div><span data-no-tr>${name}</span>${photo && html` <button type="button" class="btn-pay" data-do="view" aria-label="View ${name}">view</button>`}</div></td>
    <td class="ac-off">${number || '—'}</td>
    <td class="date" data-label="Expires">${expires_on ? fmtDate(expires_on) : '—'}</td>
    <td>${expPill(expires_on, true)}</td></tr>`
}
