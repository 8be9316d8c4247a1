import { portal } from '../../core/namespace'
import { launch } from './launch'

declare module '../../core/namespace' {
  interface Portal extends Partial<typeof apps> {}
}

/** Jobs, crew, time, payroll and field work. */
export const initTradeApp = () => launch({ prefix: 'tr-', name: 'trade' })
/** Stock, its movements and what they cost. */
export const initWarehouseApp = () => launch({ prefix: 'wa-', name: 'warehouse' })
/** Deliveries made, assigned and followed. Drivers have their own app. */
export const initDeliveriesApp = () => launch({ prefix: 'do-', name: 'deliveries-office' })

const apps = { initTradeApp, initWarehouseApp, initDeliveriesApp }
Object.assign(portal, apps)
