/**
 * Lets a few jobs run at a time. Of those that wait, the urgent one that was asked for last is next: somebody has just
 * opened it. The others follow in their order.
 */
export interface Turns {
  run<T>(key: number, isUrgent: boolean, job: () => Promise<T>): Promise<T>
  /** One that waits comes next. */
  hurry(key: number): void
}

export function makeTurns(mostAtOnce: number): Turns {
  /** The next one stands last. */
  let waiting: { key: number; begin: () => void }[] = []
  let running = 0
  const beginNext = () => {
    if (running >= mostAtOnce) return
    const next = waiting.pop()
    if (!next) return
    running++
    next.begin()
  }
  return {
    async run(key, isUrgent, job) {
      await new Promise<void>(begin => {
        if (isUrgent) waiting.push({ key, begin })
        else waiting.unshift({ key, begin })
        beginNext()
      })
      try {
        return await job()
      } finally {
        running--
        beginNext()
      }
    },
    hurry(key) {
      const found = waiting.filter(each => each.key === key)
      if (found.length) waiting = [...waiting.filter(each => each.key !== key), ...found]
    },
  }
}
