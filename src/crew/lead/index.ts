import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { keepUpToDate } from '../../core/up-to-date'
import { count } from './board'
import './changes'
import './logs'
import './people'
import './tasks'
import './time'

declare module '../../core/namespace' {
  interface Namespace {
    initWorkerCrew?: typeof initWorkerCrew
  }
}

/** Counts what waits for whoever leads a job's crew. The views are filled when they are first shown. */
async function initWorkerCrew(): Promise<void> {
  // The app stays open for days, and the crew goes on working.
  keepUpToDate({ place: () => $('project-nav'), counted: true, again: count })
  await count()
}

publish({ initWorkerCrew })
