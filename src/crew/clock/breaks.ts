import { busy } from '../../core/busy'
import { setOpenShift } from '../../core/device/open-shift'
import { $ } from '../../core/page'
import { clockAhead } from '../../core/right-time'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { savePunch } from '../hours'
import { followPunch } from './other-device'
import { _fullRow, breakEnded } from './row'
import { showClock } from './view'

export async function punchBreak(): Promise<void> {
  const shift = crew.openEntry
  if (!shift || !crew._breaksCol) return
  await busy($('break-btn'), async () => {
    const now = new Date().toISOString()
    Object.assign(shift, shift.active_break_start ? breakEnded(shift, now) : { active_break_start: now })
    setOpenShift(crew.user.id, shift)
    showClock()
    // Its times may lie outside the shift, which another device may have begun.
    const saved = await savePunch(_fullRow(shift, { flagged_review: clockAhead() !== 0 }))
    if (saved.error) toast(`Couldn't update your break: ${saved.error.message}`)
    // The office may have ended the shift meanwhile.
    void followPunch(saved)
  })
}
