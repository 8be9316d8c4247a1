import { openShiftKey } from '../../core/device/open-shift'
import { attachVoice } from '../../core/device/voice'
import { $ } from '../../core/page'
import { crew } from '../context'
import { punchBreak } from './breaks'
import { clockIn } from './clock-in'
import { _workerDailyReport } from './daily-report'
import { askBackend, showKnown } from './refresh'
import { confirmSignOff, openSignOff } from './sign-off'
import { signPaper } from './signature'
import { _swGeoCheck, updateGeoPre } from './site-line'
import { confirmSwitch, openSwitch } from './switch-job'
import { followConnection } from './sync-line'
import { holdJob } from './view'

export function wireClock(): void {
  const actions: Record<string, () => unknown> = {
    'clock-btn': () => (crew.openEntry ? openSignOff() : clockIn()),
    'onclock-out': () => crew.openEntry && openSignOff(),
    'break-btn': punchBreak,
    'switch-job-btn': openSwitch,
    'wk-dr-btn': () => _workerDailyReport(crew.openEntry?.job_id),
    'co-confirm': confirmSignOff,
    'sw-confirm': confirmSwitch,
  }
  for (const [id, act] of Object.entries(actions)) $(id)!.addEventListener('click', act)
  $('sw-job')!.addEventListener('change', _swGeoCheck)
  $('job-select')!.addEventListener('change', ({ target }) => {
    holdJob((target as HTMLSelectElement).value)
    void updateGeoPre()
  })
  $('paper-modal')!.addEventListener('click', async ({ target }) => {
    // The signature opens the way to the clock-in that it held up.
    if ((target as Element).closest('#paper-sign') && (await signPaper())) void clockIn()
  })
  attachVoice($<HTMLTextAreaElement>('co-notes'))
  followConnection()
  window.addEventListener('wrenfold:langchange', () => crew.refresh())
  // Somebody clocked in or out on another page of this phone, or on another phone while this one slept, and by now it may
  // be another day.
  window.addEventListener('storage', ({ key }) => key === openShiftKey(crew.user.id) && crew.refresh())
  document.addEventListener(
    'visibilitychange',
    () => document.visibilityState === 'visible' && showKnown().then(askBackend),
  )
}
