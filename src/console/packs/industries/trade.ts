/*
 * The pack that defaultPack falls back on, so its key has to stay in INDUSTRY_PACKS. Having no
 * hazards, it makes offerRoles keep the form's own list of trades, and its empty terms leave the
 * pages' words as they are.
 */
import type { IndustryPack } from '../industry-pack'

/**
 * Without hide, _packHide answers with an empty list.
 */
export const trade: IndustryPack = {
  name: 'Specialty Trade & Service',
  emoji: '👷',
  presets: {
    roles: ['Apprentice', 'Journeyman', 'Lead technician', 'Foreman', 'Office'],
    services: ['Service call', 'Installation', 'Repair', 'Maintenance', 'Emergency call', 'Inspection'],
  },
  expenseCats: [
    'Materials & Parts',
    'Tools & Small equipment',
    'Equipment rental',
    'Fuel / Mileage',
    'Vehicle',
    'Subcontractors',
    'Permits & Inspections',
    'Dump / Disposal fees',
    'Uniforms & PPE',
    'Insurance',
    'Advertising & Marketing',
    'Office',
    'Professional Fees',
    'Other',
  ],
  invoiceItems: [
    'Service call',
    'Labour',
    'Materials & parts',
    'Emergency call-out',
    'Diagnostic fee',
    'Installation',
    'Maintenance visit',
    'Trip charge',
    'Permit fee',
    'After-hours surcharge',
  ],
  terms: {},
}
