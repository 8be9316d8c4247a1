import '../styles/customer.css'
import { openEstimate } from '../customer/estimate/page'

openEstimate()
import('../shell/i18n')
