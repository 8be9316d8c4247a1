/*
 * Publishes the catalogue's functions as `workType`, starts the pickers and, if there is a client,
 * loads the kinds after 1.5 seconds, so that `line` has names to give.
 */
import { supa } from '../../core/client'
import { publish } from '../../core/namespace'
import { addOwn, byId, fillSelect, line, load, options, suggest } from './catalogue'
import { servePickers } from './pickers'

const workType = { load, line, options, fillSelect, suggest, addOwn, byId }

declare module '../../core/namespace' {
  interface Namespace {
    workType?: typeof workType
  }
}

publish({ workType })
servePickers()
// Documents name their kind of work without waiting.
if (supa) setTimeout(load, 1500)
