import { busy } from '../../core/busy'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import { exportPeriod } from './export'
import * as requests from './requests'
import { renderMyTimesheet } from './view'

export function wireTimesheet(): void {
  const actions: Record<string, () => unknown> = {
    'mt-export': exportPeriod,
    'mt-proof': () => run('_printMyShiftRecord'),
    'mt-add-shift': requests.openMissedShift,
    'mt-corr-send': requests.sendCorrection,
    'ma-send': requests.sendMissedShift,
  }
  for (const [id, act] of Object.entries(actions)) $(id)!.addEventListener('click', act)
  $('mt-period')!.addEventListener('change', renderMyTimesheet)
  for (const id of ['ma-date', 'ma-start', 'ma-end']) {
    $(id)!.addEventListener('input', () => requests.previewMissedShift())
  }
  $('timesheet')!.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    const { fix, edit } = button?.dataset ?? {}
    if (fix) requests.openCorrection(fix)
    if (edit) void busy(button, () => requests.editOwnShift(edit))
  })
  $('mt-attest')!.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('#mt-attest-btn')) void requests.attest()
  })
}
