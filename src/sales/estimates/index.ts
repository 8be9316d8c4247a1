/*
 * Runs the estimates' start-up by a bare import and publishes billChangeOrder.
 */
import './start'
import { publish } from '../../core/namespace'
import { billChangeOrder } from '../change-orders'

declare module '../../core/namespace' {
  interface Namespace {
    billChangeOrder?: typeof billChangeOrder
  }
}

publish({ billChangeOrder })
