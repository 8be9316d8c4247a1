/*
 * Connects the timesheet's fields and buttons with the functions that answer them, and opens the
 * view for the signed-in worker once it is shown. Drawing and requests live elsewhere; what they
 * share is crew, which the handlers refresh.
 */
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { drawWhenShown } from '../../core/views'
import { run } from '../../shell/areas'
import { crew } from '../context'
import type { Shift } from '../shift'
import { exportPeriod } from './export'
import * as requests from './requests'
import { drawTimesheet } from './view'

/** The clock has read the hours, and says with them how far they can be relied on. */
const timesheet = view<Shift[]>({
  id: 'view-timesheet',
  // Makes no request of its own: it hands over the shifts that crew already holds.
  read: async () => crew.lastTes,
  draw: drawTimesheet,
  wire() {
    $('mt-period')!.addEventListener('change', timesheet.redraw)
    $('mt-corr-send')!.addEventListener('click', requests.sendCorrection)
    $('ma-send')!.addEventListener('click', requests.sendMissedShift)
    for (const id of ['ma-date', 'ma-start', 'ma-end']) {
      // The arrow drops the event. Passed on directly, it would arrive as the parameter "empty",
      // count as true and blank the preview on each keystroke.
      $(id)!.addEventListener('input', () => requests.previewMissedShift())
    }
  },
  respond: {
    attest: requests.attest,
    fix: requests.openCorrection,
    edit: requests.editOwnShift,
    // Reads everything again, not only this view, as the failed hours belong to crew.
    again: () => crew.refresh(),
    add: requests.openMissedShift,
    export: exportPeriod,
    record: () => run('_printMyShiftRecord'),
  },
})

export function renderMyTimesheet(): void {
  drawWhenShown($('view-timesheet'), () => timesheet.open(crew.user.id))
}
