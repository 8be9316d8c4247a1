import { lazyView } from '../../core/views'
import { accounts } from './accounts'
import { openActivity, wireActivity } from './activity'
import { dictionary, wireDictionary } from './dictionary'
import { health } from './health'
import { home } from './home'
import { overview } from './overview'
import { openTab, wireTabs } from './tabs'
import { warehouse } from './warehouse'
import { offerWorkTypes, wireWorkType } from './work-type'

/** How the platform as a whole is doing, and what its owner can do about any business. */
export function startPlatform(): void {
  // The menu counts the accounts that wait for a review, also while nobody has come here.
  void home.open('')
  const reading = (...views: { open(business: string): unknown }[]) => {
    return () => views.forEach((view) => void view.open(''))
  }
  wireTabs({
    accounts: reading(overview, accounts),
    warehouse: reading(warehouse, dictionary),
    health: reading(health),
    activity: openActivity,
    admins: offerWorkTypes,
  })
  for (const wire of [wireActivity, wireDictionary, wireWorkType]) wire()
  lazyView('platform-tabs', () => openTab('accounts'))
}
