import './app-custpicker'
import './app-invoicing'
import './shares/list'
