import './materials/mine'
import './work-orders/mine'
