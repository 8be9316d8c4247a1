/*
 * Opens a change order for a customer, then requests the translations.
 */
import '../styles/customer.css'
import { openChangeOrder } from '../customer/change-order/page'

openChangeOrder()
import('../shell/i18n')
