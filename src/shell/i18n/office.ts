// What the pages of the office load in place of index.ts.
import './office-phrases'
import '.'
