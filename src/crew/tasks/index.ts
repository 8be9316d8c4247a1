/*
 * Puts the worker's task loader and the recurrence step on the shared namespace, typed as optional
 * there.
 */
import { publish } from '../../core/namespace'
import { initWorkerTasks } from './mine'
import { _spawnTaskRecurrence } from './recurrence'

const tasks = { initWorkerTasks, _spawnTaskRecurrence }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof tasks> {}
}
publish(tasks)
