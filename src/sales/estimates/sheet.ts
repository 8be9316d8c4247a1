import { html } from '../../core/html'
import { openSheet } from '../../core/sheet'
import { act } from './actions'
import { type Estimate, shownStatus, styleOf } from './estimate'
import { actions } from './list'
import { offersFor } from './offers'
import { showPreview } from './preview'

actions.menu = (id, { rows }) => openEstimateSheet(rows.find((estimate) => estimate.id === id)!)

function openEstimateSheet(estimate: Estimate): void {
  const status = shownStatus(estimate)
  const sheet = openSheet(
    html`Estimate ${estimate.number} · <span class="pill ${styleOf(status)}">${status}</span>`,
    offersFor(estimate).flatMap((group, place) =>
      group.map(([action, label], first) => ({
        label,
        apart: place > 0 && first === 0,
        danger: action === 'remove',
        run: () => (action === 'view' ? showPreview(estimate.id) : act(action, estimate)),
      })),
    ),
  )
  sheet.id = '__estlistsheet'
}
