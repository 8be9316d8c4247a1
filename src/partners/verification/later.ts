/*
 * Links the support address, starts watching the session and loads the sending of papers ahead of
 * its use.
 */
import { SUPPORT_EMAIL } from '../../core/client'
import { watchSession } from '../../core/log-out'
import { $ } from '../../core/page'
import '../later'
import './submission'

const mail = $<HTMLAnchorElement>('support-mail')!
mail.href = `mailto:${SUPPORT_EMAIL}`
mail.textContent = SUPPORT_EMAIL
watchSession()
