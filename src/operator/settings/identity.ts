/*
 * Ties the platform's identity form to platformForm and adds the logo, which is a file and not a
 * text. A chosen picture is previewed at once from the browser's own copy, but it is uploaded when
 * the form is saved, and its public address is then stored as logo_url beside the other columns.
 */
import { applyBranding } from '../../business/branding'
import { checkLogo } from '../../business/logo'
import { mountAliasFill } from '../../business/messages'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { $ } from '../../core/page'
import { lastingAddress } from '../../core/stored-file'
import { platformForm } from './form'

/** The platform's own name, logo, colour and address. */
export function startIdentity(): void {
  const logo = $<HTMLInputElement>('set-logo')
  const picture = $<HTMLImageElement>('set-logo-preview')
  if (!logo || !picture) return
  const show = (address: string) => {
    picture.src = address
    picture.hidden = !address
  }
  logo.addEventListener('change', () => logo.files?.[0] && show(URL.createObjectURL(logo.files[0])))
  platformForm({
    name: 'set',
    usual: { primary_color: '#2a9d8f', country: 'Canada', currency: 'CAD' },
    filled({ logo_url }) {
      if (logo_url) show(logo_url)
      void mountAliasFill('set-email')
    },
    async also({ business_name }) {
      // A failed upload throws here, before platformForm writes its row, so the other settings
      // aren't saved either.
      const file = logo.files?.[0]
      return { business_name: business_name ?? '', ...(file && { logo_url: await upload(file) }) }
    },
    saved() {
      // A file left in place would be uploaded again by the next save.
      logo.value = ''
      return applyBranding()
    },
  })
}

async function upload(logo: File): Promise<string> {
  await checkLogo(logo)
  const files = supa.storage.from('branding')
  // "My logo (2).png" becomes "My_logo__2_.png", behind the time in milliseconds.
  const path = `logo_${Date.now()}_${logo.name.replace(/[^\w.-]/g, '_')}`
  const { error } = await files.upload(path, logo, { upsert: true })
  if (error) throw new Error(`Logo upload failed: ${explain(error.message)}`)
  return lastingAddress(files.getPublicUrl(path).data.publicUrl)
}
