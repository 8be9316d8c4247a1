import '../styles/customer.css'
import { openAccount } from '../customer/account/page'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openAccount()
import('../shell/i18n')
