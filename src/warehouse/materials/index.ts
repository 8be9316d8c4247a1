import './orders'
import './catalogue'
import './low-stock'
