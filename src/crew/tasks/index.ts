import { publish } from '../../core/namespace'
import { crew } from '../context'
import { initWorkerTasks } from './mine'
import { _spawnTaskRecurrence } from './recurrence'

const tasks = { initWorkerTasks, _spawnTaskRecurrence }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof tasks> {}
}
publish(tasks)
// The app stays open for days, and the office goes on giving out tasks.
document.addEventListener(
  'visibilitychange',
  () => document.visibilityState === 'visible' && crew.user && initWorkerTasks(),
)
