/** The office's side of materials: what was ordered from the site, what lies where, and what is on its way. */
import './deliveries'
import './materials'
import './stock'
import './work-orders/list'
