/*
 * Publishes one function on the shared namespace that opens the form and the list of deliveries
 * side by side for a business.
 */
import { publish } from '../../core/namespace'
import { creation } from './creation'
import { runs } from './runs'

declare module '../../core/namespace' {
  interface Namespace {
    initDeliveries?: typeof initDeliveries
  }
}

/** Opens the deliveries of a business. */
async function initDeliveries(business: string): Promise<void> {
  await Promise.all([creation.open(business), runs.open(business)])
}

publish({ initDeliveries })
