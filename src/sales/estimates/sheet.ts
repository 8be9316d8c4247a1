/*
 * Opens a sheet with what can be done with an estimate, either from a row of the list or by id
 * from elsewhere. The offers come from offersFor, are cut down for the operator, and lead to the
 * preview or to `act`.
 */
import { shownStatus } from '../../business/estimate-status'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { publish } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { act } from './actions'
import { type Estimate, styleOf } from './estimate'
import { actions, operator } from './list'
import { offersFor } from './offers'
import { showPreview } from './preview'
import { wholeEstimate } from './reading'

declare module '../../core/namespace' {
  interface Namespace {
    /** Offers what can be done with an estimate, wherever it is named. */
    offerEstimate?: typeof offerEstimate
  }
}
publish({ offerEstimate })

// Expects the id of a row in the list, whose data is used without another read.
actions.menu = (id, { rows }) => openEstimateSheet(rows.find((estimate) => estimate.id === id)!)

async function offerEstimate(id: string): Promise<void> {
  try {
    openEstimateSheet(await wholeEstimate(id))
  } catch (error) {
    toast(`This estimate could not be opened: ${explain((error as Error).message)}`)
  }
}

/** What an operator leaves to the business itself. */
const OWN = new Set(['copy', 'follow', 'deposit', 'order'])

/**
 * The filter runs before the numbering, so the gap goes to the first offer that is left. For the
 * operator the second group shrinks to 'convert', which then gets place 0 and stands apart.
 */
function openEstimateSheet(estimate: Pick<Estimate, 'id' | 'number' | 'status' | 'valid_until'>): void {
  const status = shownStatus(estimate)
  const sheet = openSheet(
    html`Estimate ${estimate.number} · <span class="pill ${styleOf(status)}">${status}</span>`,
    offersFor(estimate).flatMap((group, place) =>
      group
        .filter(([action]) => !operator.names || !OWN.has(action))
        .map(([action, label], first) => ({
          label,
          apart: place > 0 && first === 0,
          danger: action === 'remove',
          // Viewing isn't one of the actions that `act` takes.
          run: () => (action === 'view' ? showPreview(estimate.id) : act(action, estimate)),
        })),
    ),
  )
  sheet.id = '__estlistsheet'
}
