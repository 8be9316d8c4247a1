import '../styles/customer.css'
import { openProgress } from '../customer/progress/page'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openProgress()
import('../shell/i18n')
