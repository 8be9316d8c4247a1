/** Planned visits, the dispatcher's board, tools and warranties. */
import '../business/visits'
