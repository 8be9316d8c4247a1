import { PHASES } from '../../business/constants'
import type { Job } from '../context'

/** How far a job is, in words. One that nobody has moved on is in its first phase. */
export function phaseOf({ phase }: Job): string {
  return `Phase ${phase || 1}: ${PHASES[phase || 1] ?? ''}`
}
