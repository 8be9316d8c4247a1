import './orders'
import './catalogue'
