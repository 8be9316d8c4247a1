import './chat'
import './push'
import './bell'
import './support'
