export function pause(milliseconds: number): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds))
}

/**
 * Settles once the browser has drawn what has changed. It draws no page that lies in the background, so that one waits a
 * moment only; a slow phone takes longer than half of it.
 */
export function drawn(): Promise<unknown> {
  const frame = new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return Promise.race([frame, pause(1000)])
}

/** Runs the work once, after the calls have paused. */
export function delayed(work: () => unknown, milliseconds: number): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  return () => {
    clearTimeout(timer)
    timer = setTimeout(work, milliseconds)
  }
}
