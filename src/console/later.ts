/** What the console's first view does without. */
import './company/profile'
import './documents/documents'
import './intake/inbox'
import './leads/open-as-job'
import './settings/hub'
import './settings/users'
import './setup-guide/guide'
import './work-types'
