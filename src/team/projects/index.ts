// The projects of a business: what stands above the list, the list, and one of them opened.
import { join } from '../manager'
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
import { projects } from './projects'

// Who joins or leaves the team, and what it worked, shows here as well.
join('jobsList', {
  load: projects.load,
  open(business) {
    // The one that is open belongs to somebody else.
    if (projects.business && projects.business !== business) closeProject()
    return projects.open(business)
  },
})
