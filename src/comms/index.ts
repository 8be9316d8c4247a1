import './chat'
import './push'
import './bell'
