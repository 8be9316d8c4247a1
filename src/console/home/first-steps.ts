import type { SettingsRow } from '../../business/settings'

/** How far a business is. Lists are counted as far as it takes to judge them. */
export interface Progress {
  priced: number
  customers: number
  /** Customers with a phone. */
  reachable: number
  /** Everybody who works there, and those of the crew. */
  people: number
  crew: number
  jobs: number
  estimates: number
  /** Whether it takes jobs from homeowners. */
  takes_jobs: boolean
}

export interface Step {
  label: string
  why: string
  done: boolean
  view: string
  /** It is done by making something there. */
  creates?: boolean
  /** The setting that it is about. */
  field?: string
  action: string
}

export function firstSteps(settings: Partial<SettingsRow>, { jobs, estimates, crew }: Progress): Step[] {
  return [
    {
      label: 'Set up your company',
      why: 'Name, logo & contact — appears on every estimate & invoice',
      done: Boolean(settings.business_name || settings.logo_url),
      view: 'view-settings',
      field: 'cset-name',
      action: 'Open settings',
    },
    {
      label: 'Create your first project',
      why: 'Your hub for crews, costs, change orders & billing',
      done: jobs > 0,
      view: 'view-team-jobs',
      action: 'New project',
    },
    {
      label: 'Send your first estimate',
      why: 'Win the bid — then turn it into an invoice in one click',
      done: estimates > 0,
      view: 'view-estimates',
      creates: true,
      action: 'New estimate',
    },
    {
      label: 'Invite your crew',
      why: 'GPS time-clock, job costing & daily reports',
      done: crew > 0,
      view: 'view-team-workers',
      creates: true,
      action: 'Invite worker',
    },
    {
      label: 'Turn on online payments',
      why: 'Add a Pay button to your invoices',
      done: Boolean(settings.default_pay_url || settings.stripe_charges_enabled),
      view: 'view-settings',
      field: 'stripe-connect-btn',
      action: 'Set up',
    },
  ]
}
