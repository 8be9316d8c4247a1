/*
 * Lets crew members see, add and remove their own certificates, below a line with what their
 * profile says. The rows come from the table for every id that the worker goes by, and each
 * carries its id, by which a press finds the certificate again. Adding and removing both write
 * first and then load the list anew, so it shows what is stored. The worker has to be known before
 * the panel opens, since reading, drawing and adding all rely on it unchecked.
 */
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openPhoto, storePhoto } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { answerPress } from '../press'
import { expPill } from './expiry'

export type Certificate = Database['public']['Tables']['worker_certs']['Row']

/** The tickets that a crew member keeps on file, and what the office has of theirs. */
const certificates = view<Certificate[]>({
  id: 'fx-certs',
  unread: 'Your certificates could not be loaded.',
  async read() {
    // One person can have several ids, so rows of all of them are asked for.
    const own = supa.from('worker_certs').select('*').in('worker', WF.worker!.selves)
    // Those that end first lead the list; those without an expiry date go last.
    const { data, error } = await own.order('expires_on', { nullsFirst: false })
    if (error) throw new Error(error.message)
    return data
  },
  draw(all) {
    const none = html`<li><div>Nothing saved yet — add WHMIS, first aid, driver's abstract, trade tickets…</div></li>`
    draw($('fx-cert-list'), html`${officeRow()}${all.length ? all.map(row) : none}`)
  },
  blank: () => $('fx-cert-list')?.replaceChildren(),
  wire: () => answerPress('fx-cert-add', add),
  respond: {
    view(id, all) {
      const { photo, name } = all.find((certificate) => certificate.id === id)!
      return openPhoto(photo, name)
    },
    async remove(id, all) {
      const { name, number } = all.find((certificate) => certificate.id === id)!
      // The number is added only where there is one: “First Aid” with 123 reads “First Aid #123”.
      const note = `${name}${number ? ` #${number}` : ''}`
      if (!(await openDialog({ title: 'Remove this certificate?', note, okText: 'Remove', danger: true }))) return
      // A delete that matches no row is no error to the database. Selecting the ids back shows
      // whether a row went.
      await hasChanged(supa.from('worker_certs').delete().eq('id', id).select('id'))
      await certificates.load()
    },
  },
})

/**
 * Gives nothing unless the profile has an expiry date, a number or a tier; a trade alone isn't
 * enough. A trade of Plumbing, the tier master and number 44 read “Plumbing · Master · ticket 44”.
 */
function officeRow(): Markup {
  const { profile, myTier } = WF.worker!
  const number = profile.ticket_number || profile.cert_no
  if (!profile.cert_expiry && !number && !myTier) return html``
  const tier = myTier && myTier[0]!.toUpperCase() + myTier.slice(1)
  const facts = [profile.trade, tier, number && `ticket ${number}`].filter(Boolean)
  return html`<li><div><b>On file with the office:</b> ${facts.join(' · ') || '—'}</div>${profile.cert_expiry && expPill(profile.cert_expiry)}</li>`
}

function row({ id, name, number, expires_on, photo }: Certificate): Markup {
  return html`<li data-id="${id}"><div><b>${name}${number && ` #${number}`}</b><small>${expires_on ? `expires ${fmtDate(expires_on)}` : 'no expiry'}</small>${photo && html` · <button type="button" class="btn-pay" data-do="view" aria-label="View ${name}">view</button>`}</div>
    ${expPill(expires_on)}<button type="button" class="btn bare icon-only" data-do="remove" title="Delete" aria-label="Delete ${name}"><i data-ic=close></i></button></li>`
}

async function add(): Promise<void> {
  // Made once, before the form opens, so that each attempt to save from this form carries the same
  // id.
  const id = uuid()
  const sent = await hasSent({
    title: 'Add a certificate',
    fields: [
      {
        name: 'name',
        label: 'Certificate',
        required: true,
        placeholder: 'e.g. WHMIS 2015, Standard First Aid, Fall Protection',
      },
      { name: 'number', label: 'Number (optional)' },
      { name: 'issued', label: 'Issued on', type: 'date' },
      { name: 'expires', label: 'Expires on', type: 'date' },
      { name: 'photo', label: 'Photo of the card (optional)', type: 'photo' },
    ],
    // Fields left blank are stored as null, not as empty text, which a date column would refuse.
    // What is returned is the message for the form, or nothing once the row is in.
    async save({ name, number, issued, expires, photo }) {
      const { user, profile } = WF.worker!
      const entered = {
        employer: profile.employer!,
        worker: user.id,
        name: name.trim(),
        number: number.trim() || null,
        issued_on: issued || null,
        expires_on: expires || null,
      }
      // The photo goes first because the row holds its path. The last argument below leaves out
      // the id and says only whether there is a photo, so equal entries compare equal even if the
      // path differs.
      const picture = (await storePhoto(photo, 'certs')) || null
      const { error } = await saveNew(
        'worker_certs',
        { ...entered, id, photo: picture },
        { ...entered, photo: Boolean(picture) },
      )
      return error && `Couldn't save: ${explain(error.message)}`
    },
  })
  if (sent) await certificates.load()
}
