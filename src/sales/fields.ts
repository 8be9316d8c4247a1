export { put, textIn } from '../core/controls'
