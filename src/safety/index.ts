import './hazards'
import './trades'
