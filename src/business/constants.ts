export type Level = 'Apprentice' | 'Journeyman' | 'Senior' | 'Foreman' | 'Master'

export const LEVELS: Level[] = ['Apprentice', 'Journeyman', 'Senior', 'Foreman', 'Master']

/** Hourly rates to start from where a trade has none of its own. */
export const SUGGESTED: Record<Level, number> = { Apprentice: 20, Journeyman: 30, Senior: 40, Foreman: 50, Master: 60 }

export const SUGGESTED_BY_TRADE: Record<string, Record<Level, number>> = {
  'General laborer': { Apprentice: 18, Journeyman: 25, Senior: 30, Foreman: 36, Master: 42 },
  Carpenter: { Apprentice: 23, Journeyman: 34, Senior: 42, Foreman: 50, Master: 58 },
  Electrician: { Apprentice: 27, Journeyman: 42, Senior: 52, Foreman: 60, Master: 70 },
  Plumber: { Apprentice: 27, Journeyman: 42, Senior: 52, Foreman: 60, Master: 70 },
  'HVAC technician': { Apprentice: 25, Journeyman: 39, Senior: 49, Foreman: 57, Master: 66 },
  Welder: { Apprentice: 25, Journeyman: 37, Senior: 47, Foreman: 55, Master: 64 },
  'Mason / concrete': { Apprentice: 23, Journeyman: 34, Senior: 43, Foreman: 51, Master: 59 },
  Painter: { Apprentice: 20, Journeyman: 29, Senior: 36, Foreman: 43, Master: 50 },
  Roofer: { Apprentice: 22, Journeyman: 31, Senior: 39, Foreman: 46, Master: 54 },
  'Equipment operator': { Apprentice: 25, Journeyman: 37, Senior: 46, Foreman: 54, Master: 62 },
  'Drywall / finisher': { Apprentice: 22, Journeyman: 31, Senior: 39, Foreman: 46, Master: 54 },
  Other: { Apprentice: 20, Journeyman: 30, Senior: 40, Foreman: 50, Master: 60 },
}

/** Refilled in place by the trade tables, so that whoever took the list earlier sees the long one. */
export const TRADES: string[] = Object.keys(SUGGESTED_BY_TRADE)

/** Project phases by number; 0 is none. */
export const PHASES = [
  '',
  'Acquisition & Estimate',
  'Mobilization & Onboarding',
  'Rough-In & Structural',
  'Fit-Out & Commissioning',
  'Handover & Closeout',
]

/** Extended in place by the trade tables with their certificates. */
export const SPECIALTY_LABELS: Record<string, string> = {
  gas_a: 'Gas A',
  gas_b: 'Gas B',
  backflow_assembly: 'Backflow',
  refrigeration_f_gas: 'Refrig/F-gas',
  medical_gas: 'Medical gas',
  fsr_electrical: 'FSR',
}

export const SPECIALTY_KEYS = Object.keys(SPECIALTY_LABELS)

export function specialtyName(type: string): string {
  return Object.hasOwn(SPECIALTY_LABELS, type) ? SPECIALTY_LABELS[type]! : type
}

/** What a crew line of a daily site report was spent on. */
export const TASK_CODES = [
  'Layout',
  'Rough-In',
  'Material Handling',
  'Fit-Out',
  'Commissioning',
  'Site Coordination',
  'Demolition',
  'Clean-up',
  'Other',
]

/** The word for one period of a pay cadence. */
export const PP_LABEL: Record<string, string> = {
  weekly: 'week',
  biweekly: '2 weeks',
  semimonthly: '½ month',
  monthly: 'month',
}

export const DEFAULT_EXP_CATS = [
  'Materials',
  'Subcontractors',
  'Fuel / Mileage',
  'Travel',
  'Tools & Equipment',
  'Vehicle',
  'Insurance',
  'Advertising & Marketing',
  'Office',
  'Utilities',
  'Professional Fees',
  'Other',
]

/** Elements of the owner console's team manager, which tells that console by receiving this very map. */
export const CLIENT_IDS = {
  workers: 'workers-list',
  time: 'time-list',
  count: 'team-count',
  onclock: 'team-onclock',
  hours: 'team-hours',
  cost: 'team-cost',
  ratePrefix: 'rate-',
  ratesForm: 'rates-form',
  ratesMsg: 'rates-msg',
  ratesPreset: 'rates-preset',
  ratesTrade: 'rates-trade',
  ratesSummary: 'rates-summary',
  inviteForm: 'add-worker-form',
  email: 'worker-email',
  trade: 'worker-trade',
  level: 'worker-level',
  rate: 'worker-rate',
  inviteMsg: 'add-worker-msg',
  jobsList: 'jobs-list',
  jobForm: 'job-form',
  jobName: 'job-name',
  jobAddr: 'job-addr',
  jobBudget: 'job-budget',
  jobRadius: 'job-radius',
  jobWorker: 'job-worker',
  jobMsg: 'job-msg',
  csvBtn: 'csv-btn',
  dateFrom: 'date-from',
  dateTo: 'date-to',
  payroll: 'payroll-list',
  payrollOwing: 'payroll-owing',
  payHist: 'payhist-list',
  payCsv: 'paycsv-btn',
  wdPanel: 'wd-panel',
}
