/*
 * Loads the team's modules, several of them just for what they do on import, and publishes two
 * functions in the shared namespace.
 */
import { publish } from '../core/namespace'
import { whenShown } from '../core/view'
import { manageTeam } from './manager'
import './workers/roster'
import './rates/form'
import './time/entries'
import './payroll/payroll'
import './projects'
import { initManualTime } from './time/manual'

declare module '../core/namespace' {
  interface Namespace {
    manageTeam?: typeof manageTeam
    initManualTime?: typeof initManualTime
  }
}

publish({ manageTeam, initManualTime })

whenShown('mt-form', (id) => initManualTime({ id }))
