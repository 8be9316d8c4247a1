import '../styles/customer.css'
import '../shell/emoji-icons'
import { openProgress } from '../customer/progress/page'

openProgress()
