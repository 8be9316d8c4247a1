import '../styles/customer.css'
import { openSharedDocument } from '../customer/share/page'

openSharedDocument()
import('../shell/i18n')
