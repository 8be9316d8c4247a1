/*
 * Opens the stock panels of one business side by side, through a function published on the
 * namespace. The assistant is imported for its effect alone and wires itself when its form is
 * shown.
 */
import { publish } from '../../core/namespace'
import './assistant'
import { margins } from './margins'
import { recent } from './recent'
import { record } from './record'
import { reorder } from './reorder'
import { requests } from './requests'
import { reviews } from './reviews'
import { roster } from './roster'
import { shelves } from './shelves'
import { suppliers } from './suppliers'
import { transfer } from './transfer'

declare module '../../core/namespace' {
  interface Namespace {
    initWarehouse?: typeof initWarehouse
  }
}

const PANELS = [shelves, record, transfer, suppliers, reorder, recent, roster, reviews, requests, margins]

/** Opens the warehouse of a business. */
async function initWarehouse(business: string): Promise<void> {
  // Rejects as soon as one panel does, though the others carry on opening.
  await Promise.all(PANELS.map((panel) => panel.open(business)))
}

publish({ initWarehouse })
