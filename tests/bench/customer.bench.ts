import { tokenOf } from '../../backend/seed/settings'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function customer(compare: Compare): Promise<void> {
  const stage = await openStage()
  const open = async (token: string, shown: string) => {
    const page = await stage.page(undefined, { viewport: { width: 390, height: 844 }, serviceWorkers: 'allow' })
    await page.goto(`${stage.url}/app/share.html?t=${token}`)
    await page.locator(shown).waitFor()
    await page.context().close()
  }

  // A link without a token needs the page and no answer of the backend.
  await compare('an invoice opened from its link for the first time, against a link that stands for nothing', 2, {
    floor: () => open('', '.notice'),
    measured: () => open(tokenOf('invoice 459'), '#pay'),
  })
  await stage.close()
}
