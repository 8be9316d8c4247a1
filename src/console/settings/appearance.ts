/*
 * Sets up two forms of the settings, one for reminders and the accent colour, one for the name,
 * logo and colour of the business, and shows their effects on the page. Stored values are put on
 * by showAppearance, a newly saved brand by the form's own saved step. A chosen logo is uploaded
 * before the settings row is written, so its address is stored together with the other changed
 * fields. Picking a colour or a picture only previews it: nothing is stored until the form is
 * submitted.
 */
import { checkLogo } from '../../business/logo'
import { type SettingsRow, settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { explain, whyUnsaved } from '../../core/failure'
import { lacksColumn } from '../../core/missing-column'
import { $ } from '../../core/page'
import { lastingAddress } from '../../core/stored-file'
import { setAccent } from '../../shell/accent'
import { run } from '../../shell/areas'
import { settingsForm } from './form'

const COLOUR = '#2a9d8f'

/** The reminders of late invoices, and the colour of documents and console. */
export const appearance = settingsForm({
  form: 'look-form',
  message: 'look-msg',
  settings: [
    { column: 'reminders_enabled', field: 'pref-reminders', stored: (ticked) => ticked === 'true' },
    { column: 'reminder_days', field: 'pref-reminderdays', usual: 7, stored: (text) => Math.floor(Number(text)) || 7 },
    { column: 'accent_color', field: 'pref-accent', usual: ({ brand_color }) => brand_color || COLOUR },
  ],
  saved: () => 'Saved ✓',
})

/** The business's own name, logo and colour. */
export const branding = settingsForm({
  form: 'brand-form',
  message: 'brand-msg',
  settings: [
    { column: 'brand_name', field: 'brand-name' },
    { column: 'brand_color', field: 'brand-color', usual: COLOUR },
  ],
  // Without a chosen file the result is empty, which leaves the column out of the save and the
  // stored logo as it is. A failed upload throws and so ends the save before the row is written.
  async complete(_changed, business) {
    const logo = logoField().files?.[0]
    return logo ? { brand_logo_url: await upload(logo, business) } : {}
  },
  saved(_changed, now) {
    // Emptied, or the next save would upload the same file again and showAppearance would keep
    // holding back the stored logo.
    logoField().value = ''
    wearBrand(now)
    return "Branding saved ✓ — it's live across the app now."
  },
  refused: (message) =>
    lacksColumn({ message }) || message.includes('brand_')
      ? 'Needs the white-label migration first (migration-white-label.sql).'
      : whyUnsaved('branding', { message }),
})

const logoField = () => $<HTMLInputElement>('brand-logo')!

export function wireAppearance(): void {
  const accent = $<HTMLInputElement>('pref-accent')!
  accent.addEventListener('input', () => setAccent(accent.value))
  logoField().addEventListener('change', () => {
    const logo = logoField().files?.[0]
    if (logo) preview(URL.createObjectURL(logo))
  })
}

/** Gives the console the colour that is stored, whatever this device wore before. */
export function showAppearance(business: string): void {
  const settings = settingsOf(business)
  setAccent(settings.accent_color)
  wearBrand(settings)
  // Somebody may have chosen another one and not saved it yet.
  if (settings.brand_logo_url && !logoField().files?.length) preview(settings.brand_logo_url)
}

/** Currency and trade are left out, so that they stay as they are on the page. */
function wearBrand({ brand_name, brand_logo_url, brand_color }: Partial<SettingsRow>): void {
  void run('_applyTenantBrand', { brand_name, brand_logo_url, brand_color })
}

function preview(address: string): void {
  const picture = $<HTMLImageElement>('brand-logo-preview')!
  picture.src = address
  picture.hidden = false
}

async function upload(logo: File, business: string): Promise<string> {
  await checkLogo(logo)
  const files = supa.storage.from('branding')
  // The business is the folder, and the milliseconds in front give a file of the same name a path
  // of its own later on. Other characters than plain letters, digits, underscore, dot and hyphen
  // are replaced: "my logo.png" ends as "_my_logo.png".
  const path = `${business}/${Date.now()}_${logo.name.replace(/[^\w.-]/g, '_')}`
  const { error } = await files.upload(path, logo, { upsert: true })
  if (!error) return lastingAddress(files.getPublicUrl(path).data.publicUrl)
  throw new Error(
    /row-level security|violates|not authorized|policy/i.test(error.message)
      ? "Logo storage isn't set up yet — run migration-branding-rls.sql in Supabase, then try again."
      : `Logo upload failed: ${explain(error.message)}`,
  )
}
