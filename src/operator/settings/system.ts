import { renderGlobalBanner } from '../../business/branding'
import { platformForm } from './form'

const THRESHOLD = 80

/** What holds for every business that hasn't set it for itself, and what everybody reads over their pages. */
export function startSystem(): void {
  platformForm({
    name: 'sys',
    usual: { budget_alert_threshold_percentage: THRESHOLD },
    also: (entered) => ({
      default_geofence_radius_meters: whole(entered.default_geofence_radius_meters),
      budget_alert_threshold_percentage: whole(entered.budget_alert_threshold_percentage) ?? THRESHOLD,
    }),
    saved: renderGlobalBanner,
    done: "Saved ✓ — applies on each user's next app load.",
  })
}

function whole(entered: unknown): number | null {
  return entered ? Math.round(Number(entered)) : null
}
