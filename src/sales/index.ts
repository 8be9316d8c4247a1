import './app-invoicing'
import './shares/list'
