import './chat'
