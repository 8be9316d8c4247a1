import '../styles/customer.css'
import '../shell/emoji-icons'
import { openAccount } from '../customer/account/page'

openAccount()
