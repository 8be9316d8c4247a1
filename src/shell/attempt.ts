/** Runs one of several chores that must not fail together. The error still shows in the console and in the page's diagnosis. */
export function attempt(task: () => void): void {
  try {
    task()
  } catch (error) {
    reportError(error)
  }
}
