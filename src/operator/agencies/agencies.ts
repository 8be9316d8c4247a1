import { startVerticals } from './verticals'

export function startAgencies(): void {
  startVerticals()
}
