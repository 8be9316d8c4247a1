/** The office manager's desk: to whom the business sells, what, and how it went. */
import './billable-time/list'
import './forecast/forecast'
import './payments/list'
import './receipts/list'
import './recurring/list'
import './visits'
import './profile/profile'
