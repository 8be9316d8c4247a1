import { readWhole } from '../../core/lists/portions'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { whenShown } from '../../core/view'
import { act } from './actions'
import { type EstimateBuilderOptions, estimateBuilder } from './builder'
import type { WholeEstimate } from './estimate'
import { followUpAll } from './follow-ups'
import { actions, estimates, followAnswers, listed, operator } from './list'
import { panes } from './pane'
import './preview'
import './sheet'

declare module '../../core/namespace' {
  interface Namespace {
    initEstimatesClient?: typeof initEstimatesClient
    initEstimatesAdmin?: typeof initEstimatesAdmin
    /** Makes an invoice of an estimate. */
    estConvert?: typeof estConvert
    /** Makes a work order of an estimate. */
    estToWorkOrder?: typeof estToWorkOrder
    /** Deletes an estimate once somebody has said yes. */
    estDelete?: typeof estDelete
  }
}

const estConvert = (estimate: Pick<WholeEstimate, 'id'>) => act('convert', estimate)
const estToWorkOrder = async (estimate?: Pick<WholeEstimate, 'id'> | null) =>
  Boolean(estimate && (await act('order', estimate)))
const estDelete = (estimate: Pick<WholeEstimate, 'id'>) => act('remove', estimate)

/** Starts the estimates of a business on this page. Consoles do it by themselves, when somebody comes to the view. */
function initEstimatesClient({ id }: { id: string }): Promise<void> {
  start({ ownerId: id })
  return estimates.open(id)
}

/** The same over all businesses, for the operator: `names` says what they are called, `accounts` offers them as options. */
function initEstimatesAdmin(names: Map<string, string>, accounts: string): Promise<void> {
  operator.names = names
  start({ isAdmin: true, clientOptionsHTML: accounts })
  return estimates.open('every business')
}

function start(options: Partial<EstimateBuilderOptions>): void {
  const body = $('est-list')
  if (!body || body.dataset.wired) return
  body.dataset.wired = '1'
  estimateBuilder({
    ...options,
    mount: 'est-builder',
    onSaved(message) {
      estimates.load()
      panes.showList()
      toast(message)
    },
  })
  panes.answerAdd()
  if (options.ownerId) followAnswers(options.ownerId)
}

actions.followUpAll = async (_id, _listed, button) => {
  const waiting = await readWhole(listed, estimates.business, { states: ['sent'] })
  if (await followUpAll(waiting, button)) await estimates.load()
}

whenShown('est-list', (business) => start({ ownerId: business }))
publish({ initEstimatesClient, initEstimatesAdmin, estConvert, estToWorkOrder, estDelete })
