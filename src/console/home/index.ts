/*
 * Loads the overview's parts, some for their side effects alone, and publishes three render
 * functions.
 */
import { publish } from '../../core/namespace'
import { renderActionNeeded } from './action-needed'
import { renderBudgetAlerts } from './budget-alerts'
import './charts'
import './cockpit'
import './command-center'
import { renderOnboarding } from './onboarding'

publish({ renderActionNeeded, renderBudgetAlerts, renderOnboarding })
