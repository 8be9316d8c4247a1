/** Planned visits, the dispatcher's board, tools and warranties. */
import '../business/visits'
import './visits'
import './recurring/list'
import './schedule/board'
import './equipment/register'
import './equipment/on-job'
import './warranty/list'
import './warranty/for-job'
