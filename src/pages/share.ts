import '../styles/customer.css'
import { openSharedDocument } from '../customer/share/page'

openSharedDocument()
