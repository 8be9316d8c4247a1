/*
 * Shows a firm's name, logo and colour in the console and lets its owner change them. The brand is
 * read once and applied for everybody; for an owner it also fills the form and is kept in
 * `stored`. Saving compares the form with `stored`, and a success replaces that and applies the
 * brand anew.
 */
import { platformBrand, showBrand } from '../../business/branding'
import { checkLogo } from '../../business/logo'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { $, say } from '../../core/page'
import { dataAddress } from '../../core/picture'
import { onSubmit } from '../../core/submit'
import { setAccent } from '../../shell/accent'
import { entered, on } from '../../shell/sign-in/fields'

interface Brand {
  name: string
  logo: string
  color: string
}

/** What is stored, as far as this page knows. */
let stored: Brand

/** Puts the firm's brand over the platform's, for everybody who works there, and opens the form for its owner. */
export async function startBranding(isOwner: boolean): Promise<void> {
  const { data } = await supa.rpc('my_agency_brand')
  const brand = data as Brand | null
  if (brand) await apply(brand)
  if (!isOwner) return
  // Without a brand the owner sees the gate, and the form gets neither values nor listeners.
  $('wl-gate')!.hidden = Boolean(brand)
  $('wl-editor')!.hidden = !brand
  if (!brand) return
  stored = brand
  $<HTMLInputElement>('wl-name')!.value = brand.name
  if (brand.color) $<HTMLInputElement>('wl-color')!.value = brand.color
  preview(brand.logo)
  on('wl-logo', 'change', ({ target }) => choose(target as HTMLInputElement))
  onSubmit('wl-form', save)
}

async function apply({ name, logo, color }: Brand): Promise<void> {
  // Waited for first, so that the platform's brand can't arrive later and cover the firm's.
  await platformBrand()
  showBrand(name, logo, null)
  if (color) setAccent(color, false)
}

/** A file that is no picture leaves the logo as it was. */
async function choose(input: HTMLInputElement): Promise<void> {
  const file = input.files?.[0]
  if (!file) return
  say('wl-msg')
  try {
    await checkLogo(file)
    preview(await dataAddress(file))
  } catch (error) {
    // Emptied so that choosing the same file again counts as a change.
    input.value = ''
    say('wl-msg', (error as Error).message, 'err')
  }
}

function preview(logo: string): void {
  const image = $<HTMLImageElement>('wl-logo-preview')!
  image.hidden = !logo
  if (logo) image.src = logo
}

async function save(): Promise<void> {
  const image = $<HTMLImageElement>('wl-logo-preview')!
  // The preview is what gets saved. Hiding it leaves the old `src` in place, so `hidden` is what
  // tells that there is no logo.
  const brand = { name: entered('wl-name'), logo: image.hidden ? '' : image.src, color: entered('wl-color') }
  say('wl-msg', 'Saving…')
  const { name: p_name, logo: p_logo, color: p_color } = changesTo(stored, brand)
  const { data, error } = await supa.rpc('set_agency_brand', { p_name, p_logo, p_color })
  const answer = data as { ok?: boolean; error?: string } | null
  if (!answer?.ok) return say('wl-msg', answer?.error || (error && explain(error.message)) || "Couldn't save.", 'err')
  // Moved on only after a success, so a failed save is compared with the old values again.
  stored = brand
  say('wl-msg', 'Saved ✓ — your brand is live across the console.', 'ok')
  await apply(brand)
}
