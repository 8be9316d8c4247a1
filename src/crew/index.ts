import './field'
import './start'
