/** One address and nothing that a mail program could read as a second one or as a further header. */
export function isMailAddress(text: string): boolean {
  return text.length <= 254 && /^[^\s\p{C}@,;:<>"()]+@[^\s\p{C}@,;:<>"()]+\.[^\s\p{C}@,;:<>"()]+$/u.test(text)
}
