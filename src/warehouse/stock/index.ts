import { publish } from '../../core/namespace'
import './recent'
import { record } from './record'
import { reorder } from './reorder'
import { shelves } from './shelves'
import { suppliers } from './suppliers'
import { transfer } from './transfer'

declare module '../../core/namespace' {
  interface Namespace {
    initWarehouse?: typeof initWarehouse
  }
}

/** Opens the warehouse of a business. */
async function initWarehouse(business: string): Promise<void> {
  await Promise.all([shelves, record, transfer, suppliers, reorder].map((panel) => panel.open(business)))
}

publish({ initWarehouse })
