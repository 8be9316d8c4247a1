/** Work of which some goes on at the same time, for everybody together and for each person; the rest waits in line. */
export class Turns {
  private readonly working: string[] = []
  private readonly waiting: { who: string; start: () => void }[] = []

  constructor(private readonly most: { together: number; each: number; waiting: number }) {}

  /** Whether so much of somebody's waits that more won't be taken. */
  isFull(who: string): boolean {
    return this.waiting.filter((other) => other.who === who).length >= this.most.waiting
  }

  /** Resolves when somebody's turn has come, with what ends it. */
  async begin(who: string): Promise<() => void> {
    await new Promise<void>((start) => {
      this.waiting.push({ who, start })
      this.startNext()
    })
    return () => {
      this.working.splice(this.working.indexOf(who), 1)
      this.startNext()
    }
  }

  private startNext(): void {
    if (this.working.length >= this.most.together) return
    const next = this.waiting.findIndex(({ who }) => this.working.filter((one) => one === who).length < this.most.each)
    if (next < 0) return
    const [turn] = this.waiting.splice(next, 1)
    this.working.push(turn!.who)
    turn!.start()
  }
}
