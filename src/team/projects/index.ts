// The projects of a business: what stands above the list, the list, and one of them opened.
import { CLIENT_IDS } from '../../business/constants'
import { manager, type TeamView } from '../manager'
import './board'
import './banners'
import './table'
import './crew-actions'
import './action-sheet'
import './new-project'
import { closeProject } from './open/open'
import './open/stage'
import './open/pnl'
import './open/change-orders'
import './open/photos'
import './open/logs'
import './open/punch-list'
import './open/permits'
import './open/submittals'
import './open/purchase-orders'
import './open/documents'
import { projects as list } from './projects'

/** Who joins or leaves the team, and what it worked, shows here as well. */
export const projects: TeamView = {
  place: 'jobsList',
  draw() {
    // The console has opened its own business. An operator opens one after another.
    if (manager.ids !== CLIENT_IDS && list.business !== manager.business) {
      closeProject()
      void list.open(manager.business)
    } else if (list.data) void list.load()
  },
}
