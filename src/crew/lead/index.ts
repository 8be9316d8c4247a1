import { publish } from '../../core/namespace'
import { loadCrewTime, wireCrewTime } from './time'

declare module '../../core/namespace' {
  interface Namespace {
    initWorkerCrew?: typeof initWorkerCrew
  }
}

/** The views of whoever leads a job's crew. */
async function initWorkerCrew(): Promise<void> {
  wireCrewTime()
  // The app stays open for days, and the crew goes on working.
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && loadCrewTime())
  await loadCrewTime()
}

publish({ initWorkerCrew })
