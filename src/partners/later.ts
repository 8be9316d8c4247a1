import '../styles/partners-later.css'
import { installTheme } from '../core/theme'
import { attempt } from '../shell/attempt'
import { keepIconsDrawn } from '../shell/icons'
import { keepPasswordEyes } from '../shell/password-eye'
import { keepTablesCarded } from '../shell/tables'

// What every page of the application has. Here it comes once somebody can see what they came for.
for (const chore of [keepIconsDrawn, keepTablesCarded, keepPasswordEyes, installTheme]) attempt(chore)
import('../shell/i18n')
