import { busy } from '../../core/busy'
import { setOpenShift } from '../../core/device/open-shift'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { savePunch } from '../hours'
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
    const { error } = await savePunch(_fullRow(shift))
    if (error) toast(`Couldn't update your break: ${error.message}`)
    // The office may have ended the shift meanwhile.
    void crew.refresh()
  })
}
