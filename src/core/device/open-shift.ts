import { forget, keep, recallData } from '../memory'

/** The shift that a crew member has open, as this device last wrote it: it may not have reached the backend yet. */
export function openShiftKey(person: string): string {
  return `zb_openshift_${person}`
}

export function getOpenShift(person: string): any {
  return recallData(openShiftKey(person))
}

export function setOpenShift(person: string, shift: object): void {
  keep(openShiftKey(person), JSON.stringify(shift))
}

export function clearOpenShift(person: string): void {
  forget(openShiftKey(person))
}
