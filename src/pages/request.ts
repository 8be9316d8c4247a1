import '../styles/customer.css'
import '../shell/emoji-icons'
import { openRequest } from '../customer/request/page'

openRequest()
