import { publish } from '../../core/namespace'
import { whenShown } from '../../core/view'
import { renderActionNeeded } from './action-needed'
import { renderBudgetAlerts } from './budget-alerts'
import { initOverviewCharts } from './charts'
import { initCommand } from './cockpit'
import './command-center'
import { renderOnboarding } from './onboarding'

whenShown('cmd-root', (id) => initCommand({ id }))
publish({ renderActionNeeded, renderBudgetAlerts, renderOnboarding, initCommand, initOverviewCharts })
