import { auditWords } from '../../business/audit-words'

const ROLES: Record<string, string> = {
  super_admin: 'Super admin',
  admin: 'Admin',
  agency: 'Bookkeeper',
  staff: 'Office',
  worker: 'Crew',
  client: 'Owner',
}

/** Word fragments of actions; the first family that one belongs to gives its colour. */
const TONES: [tone: string, fragments: RegExp][] = [
  ['bad', /delet|void|reject|suspend/],
  ['ok', /paid|pay|approv|convert|enable/],
  ['info', /print|sent|send|email|download/],
]

export function actionLabel(action: string | null | undefined): string {
  if (!action) return 'Action'
  return auditWords(action) ?? action.replaceAll('_', ' ').replace(/(^|\s)\S/g, (start) => start.toUpperCase())
}

export function actionTone(action: string | null | undefined): string {
  return TONES.find(([, fragments]) => fragments.test(action ?? ''))?.[0] ?? ''
}

export function roleLabel(role: string | null | undefined): string {
  return role && Object.hasOwn(ROLES, role) ? ROLES[role]! : (role ?? '')
}

/** A detail is a text or named values: `{ amount: 120, paid_on: '2026-03-05' }` reads "amount 120, paid on 2026-03-05". */
export function detailText(detail: unknown): string {
  if (detail == null || typeof detail !== 'object') return String(detail ?? '')
  return Object.entries(detail)
    .filter(([, value]) => value != null && value !== '')
    .map(([name, value]) => `${name.replaceAll('_', ' ')} ${typeof value === 'object' ? JSON.stringify(value) : value}`)
    .join(', ')
}

/** What a trigger names: `invoice:<id>:Invoice INV-7`. The label may itself hold colons. */
export function readTrigger(value: string): [module: string, record: string, label: string] {
  const [module = '', record = '', ...label] = value.split(':')
  return [module, record, label.join(':')]
}
