import { tab } from '../../core/memory'

// The view that a link asked for outlives the way through the sign-in page; the console opens it.
const view = new URLSearchParams(window.location.search).get('goto')
if (view) tab.keep('wf_goto', view)
