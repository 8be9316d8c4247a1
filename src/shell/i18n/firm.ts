// What the consoles of bookkeeping firms load in place of index.ts.
import './office-phrases'
import './firm-phrases'
import '.'
