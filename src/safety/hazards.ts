import { publish } from '../core/namespace'

/** The risks of a building site by the names that assessments store, in the order in which they are shown. */
const FLHA_RISKS: Record<string, string> = {
  slip_trip: 'Slip / trip',
  heights: 'Heights >10ft',
  confined_space: 'Confined space',
  live_services: 'Live services / utilities',
  heavy_lifting: 'Heavy lifting',
  hot_work: 'Hot work',
  mobile_equipment: 'Mobile equipment',
  overhead: 'Overhead / falling objects',
  high_voltage: 'High voltage / arc flash',
  refrigerant: 'Refrigerant handling',
  open_trench: 'Open trenching / excavation',
}

declare module '../core/namespace' {
  interface Namespace {
    FLHA_RISKS?: typeof FLHA_RISKS
  }
}
publish({ FLHA_RISKS })
