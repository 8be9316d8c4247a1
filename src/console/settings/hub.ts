/*
 * Joins the forms, lists and buttons of the settings into one view. Opening it reads the settings
 * row and offers the choices of the selects; then show fills the sections from the remembered
 * settings. Named actions of buttons go through respond, which passes on the business shown at
 * that moment. The forms in FORMS share the same wire and fill, so one that is added there gets
 * both.
 */
import { localise } from '../../business/locale/countries'
import { managesBusiness } from '../../business/managing'
import { type SettingsRow, settingsOf } from '../../business/settings'
import { publish, WF } from '../../core/namespace'
import { say } from '../../core/page'
import { type View, view } from '../../core/view'
import { run } from '../../shell/areas'
import { readSettings } from '../settings-row'
import { appearance, branding, showAppearance, wireAppearance } from './appearance'
import { exportRecords } from './exports'
import { changeIndustry, offerIndustries } from './industry'
import { drawLists, loadDefaults, removeEntry, wireLists } from './lists'
import { lock, showModules, unlock, wireModules } from './modules'
import { numbering, offerChoices } from './numbering'
import { connect, payLink, returned, showConnection } from './payments'
import { mountReferAndSave } from './refer-and-save'
import { mountReferredBy } from './referred-by'
import { showSection } from './sections'

declare module '../../core/namespace' {
  interface Namespace {
    initSettingsHub?: typeof initSettingsHub
    /** Lets a business take part in homeowner connections. */
    mountHomeownerConnections?: (business: string, settings: Partial<SettingsRow>) => unknown
  }
}

const FORMS = [numbering, appearance, branding, payLink, lock]

/** All that a business sets up once for its documents and views. */
const hub: View<Partial<SettingsRow>> = view<Partial<SettingsRow>>({
  id: 'view-settings',
  unread: "Your settings could not be loaded, so they can't be changed now.",
  async read(business) {
    // The two run side by side, but filling waits for both. A select that is filled before it has
    // options gets the stored value added as one, and offerChoices, finding an option there, would
    // then never offer the countries.
    const [{ error }] = await Promise.all([readSettings(business), offerChoices()])
    if (error) throw new Error(error.message)
    // A copy, because later saves write into the remembered entry itself, and the data of the view
    // would change along with it.
    return { ...settingsOf(business) }
  },
  draw: (_settings, element) => show(hub.business, element),
  respond: {
    industry: () => changeIndustry(hub.business),
    remove: (_id, _settings, button) => removeEntry(hub.business, button),
    defaults: () => loadDefaults(hub.business),
    unlock,
    connect,
    export: (_id, _settings, button) => exportRecords(hub.business, button.id),
  },
  wire(element) {
    wireAppearance()
    // A function instead of the id, so that a submit goes to the business shown by then and not to
    // the one known while wiring.
    const business = () => hub.business
    wireLists(business)
    wireModules(business)
    for (const form of FORMS) form.wire()
    if (returned()) showSection('s-payments')
    element.addEventListener('click', ({ target }) => {
      // What was changed elsewhere meanwhile shows, too.
      if (!hub.data || !(target as Element).closest('[data-sset], [data-tab]')) return
      // What somebody typed and didn't save survives this, since fill skips a field that differs
      // from what it was last filled with.
      fillForms()
      drawLists(hub.business)
    })
  },
})

const initSettingsHub = ({ id }: { id: string }) => hub.open(id)

function show(business: string, element: HTMLElement): void {
  const settings = settingsOf(business)
  mountReferredBy(business, settings.referred_by_code ?? '')
  void mountReferAndSave()
  run('mountHomeownerConnections', business, settings)
  localise(settings)
  offerIndustries(business)
  showAppearance(business)
  drawLists(business)
  showModules(business)
  showConnection(business)
  fillForms()
  // Only an explicit false closes the settings; a permission that isn't known yet leaves them open
  // here.
  const isClosed = WF.perm?.canMoney === false
  if (isClosed) say('set-msg', 'The owner, admins and the bookkeeper keep these settings.')
  if (!managesBusiness()) say('pay-msg', 'The owner and admins decide where your customers pay.')
  // The company profile opens when it has been read itself, and homeowners' work knows who may change it.
  for (const fields of element.querySelectorAll<HTMLFieldSetElement>('fieldset:not(.company *, #s-homeowner *)')) {
    // Without the money permission all the selected fieldsets are closed. Somebody who has it but
    // doesn't manage the business, such as a bookkeeper, loses just those in the payments section.
    fields.disabled = isClosed || (!managesBusiness() && fields.closest('#s-payments') !== null)
  }
}

function fillForms(): void {
  for (const form of FORMS) form.fill(hub.business)
}

publish({ initSettingsHub })
