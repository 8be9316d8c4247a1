/** The stages of a project, as its customer follows them. */
export const STAGES = ['Estimate', 'Mobilize', 'Rough-In', 'Fit-Out', 'Handover']

/** Where a project stands: its stage from 1 to 5, and the share that is done, which follows from the stage where nobody said. */
export function standOf({ phase, progress }: { phase?: unknown; progress?: unknown }): { stage: number; done: number } {
  const within = (least: number, most: number, value: number) => Math.min(most, Math.max(least, value))
  const stage = within(1, STAGES.length, Number(phase) || 1)
  const given = progress == null || progress === '' ? Number.NaN : Number(progress)
  return { stage, done: within(0, 100, Number.isNaN(given) ? Math.round(((stage - 1) / 4) * 100) : given) }
}
