import './activity'
import './home'
