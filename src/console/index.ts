import './activity'
import './cancellation/survey'
import './home'
import './packs'
