/** Puts a file into a field, as if somebody had chosen it there. Older browsers leave the field as it was. */
export function chooseFile(field: HTMLInputElement, file: File): void {
  try {
    const chosen = new DataTransfer()
    chosen.items.add(file)
    field.files = chosen.files
  } catch {
    // Whoever fills the form in chooses it there.
  }
}
