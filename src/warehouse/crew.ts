import { WF } from '../core/namespace'
import './materials/mine'
import { refreshShift } from './shift/card'
import './work-orders/mine'

// The app stays open for days, and the office goes on deciding.
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState !== 'visible' || !WF.worker?.user) return
  refreshShift()
  void WF.wireMaterialOrders!()
  void WF.wireWorkOrders!()
})
