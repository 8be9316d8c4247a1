/** The shift that a crew member has open, as this device last wrote it: it may not have reached the backend yet. */
export function openShiftKey(person: string): string {
  return `zb_openshift_${person}`
}

export function getOpenShift(person: string): any {
  try {
    return JSON.parse(localStorage.getItem(openShiftKey(person)) ?? 'null')
  } catch {
    return null
  }
}

export function setOpenShift(person: string, shift: object): void {
  try {
    localStorage.setItem(openShiftKey(person), JSON.stringify(shift))
  } catch {
    // The backend's row still says which shift is open.
  }
}

export function clearOpenShift(person: string): void {
  try {
    localStorage.removeItem(openShiftKey(person))
  } catch {
    // Nothing was kept either.
  }
}
