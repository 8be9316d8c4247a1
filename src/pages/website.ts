// What the pages of the public website load, by an address that stays: <script type="module" src="/app/website.js"></script>.
// It keeps referral codes for the sign-up, and puts the language picker into the page's slots.
import '../shell/referral'
import '../shell/i18n'

import('../styles/languages.css')
