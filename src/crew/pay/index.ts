import { publish } from '../../core/namespace'
import { renderEarnings } from './earnings'
import { renderPayHistory } from './history'
import { _printMyShiftRecord } from './record'
import { renderWallet } from './tickets'

const pay = { renderEarnings, renderWallet, renderPayHistory, _printMyShiftRecord }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof pay> {}
}
publish(pay)
