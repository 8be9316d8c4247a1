/*
 * Chooses an icon for a menu label by looking for English keywords in it. The table is searched
 * from top to bottom and the first row with a matching word gives the icon.
 */
import type { IconName } from './icons'

/** Words of a menu label and the icon they call for. The first that occurs decides, so the order matters. */
const KEYWORDS: [words: string, icon: IconName][] = [
  ['add client, add crew, add customer, new client, invite', 'userplus'],
  ['overview, dashboard, home, platform', 'grid'],
  ['command', 'chart'],
  ['portfolio', 'briefcase'],
  ['affiliate, earning, payout, commission', 'money'],
  ['invoice, estimate, quote, billing, statement', 'doc'],
  ['receipt', 'receipt'],
  ['expense, payment', 'money'],
  ['subscription, plan', 'card'],
  ['customer, client, staff, team, crew, worker, contact, people', 'users'],
  ['agent, agenc, partner, job, project, book', 'briefcase'],
  ['item, catalog, product, warehouse, inventor, stock', 'box'],
  ['deliver', 'truck'],
  ['material, order, supplier, asset', 'box'],
  ['payroll', 'money'],
  ['time', 'clock'],
  ['schedule, calendar, booking, visit', 'calendar'],
  ['activity, today', 'clock'],
  ['report, insight, analytic, margin', 'chart'],
  ['setting, account, preference, config', 'settings'],
  ['safety, verify, kyc, complian, permit, warrant, admin, security, approv', 'shield'],
  ['audit, log, submittal, punch, checklist', 'clipboard'],
  ['equip, tool, gear, maintenance, service', 'tool'],
  ['task', 'clipboard'],
  ['cert, ticket', 'ticket'],
  ['wallet', 'card'],
  ['proof', 'check'],
  ['daily, document, file, record, form, note', 'doc'],
  ['message, chat, inbox', 'chat'],
  ['notif, alert', 'bell'],
  ['search', 'search'],
  ['support, help', 'ext'],
  ['share, refer', 'share'],
  ['map, location, route, dispatch', 'location'],
  ['media, photo, gallery', 'camera'],
  ['upload', 'upload'],
  ['back, return', 'back'],
  ['switch', 'refresh'],
  ['exit', 'back'],
  ['global', 'compass'],
  ['pay', 'money'],
]

/**
 * "Delivery schedule" gets the truck, because "deliver" stands in an earlier row than "schedule".
 * A new row must therefore go above any broader word that would catch its labels first.
 */
export function iconFor(label: string): IconName {
  const text = label.toLowerCase()
  // Words match anywhere in the label, so stems such as "agenc" work, and short ones catch more
  // than whole words. Splitting at comma and blank keeps "add client" together as one phrase. An
  // empty or unknown label gets the grid.
  return KEYWORDS.find(([words]) => words.split(', ').some((word) => text.includes(word)))?.[1] ?? 'grid'
}
