import { SUPPORT_EMAIL } from '../../core/client'
import { $ } from '../../core/page'
import { watchSession } from '../../shell/sign-in/card'
import '../later'
import './submission'

const mail = $<HTMLAnchorElement>('support-mail')!
mail.href = `mailto:${SUPPORT_EMAIL}`
mail.textContent = SUPPORT_EMAIL
watchSession()
