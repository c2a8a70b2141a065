/** Callers who wait until the server has answered to their action, by its uuid. */
export interface PendingAnswers {
  wait(uuid: string): Promise<unknown>
  resolve(uuid: string, result: unknown): void
  reject(uuid: string, error: unknown): void
  /** Who waited for one gets the answer of the other. */
  move(from: string, to: string): void
}

export function makeAnswers(): PendingAnswers {
  const waiting = new Map<string, { resolve(result: unknown): void; reject(error: unknown): void }[]>()
  const take = (uuid: string) => {
    const those = waiting.get(uuid) ?? []
    waiting.delete(uuid)
    return those
  }
  return {
    wait: uuid =>
      new Promise((resolve, reject) => {
        waiting.set(uuid, [...(waiting.get(uuid) ?? []), { resolve, reject }])
      }),
    resolve: (uuid, result) => {
      for (const { resolve } of take(uuid)) resolve(result)
    },
    reject: (uuid, error) => {
      for (const { reject } of take(uuid)) reject(error)
    },
    move: (from, to) => void waiting.set(to, [...take(from), ...take(to)]),
  }
}
