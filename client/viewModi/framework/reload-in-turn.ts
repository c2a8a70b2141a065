import type { Scope } from '#client/core'

/** Once the last question is answered or has failed, also where others follow meanwhile. */
export async function whenAnswered(latest: () => Promise<unknown>): Promise<void> {
  for (let awaited: Promise<unknown> | undefined; awaited !== latest(); await awaited.catch(() => {}))
    awaited = latest()
}

/**
 * What to call when there is news: asks again, one question after the other. Whoever asks anew drops the answer that is on
 * its way, and where news come faster than answers nobody would ever see one. After a long answer the next question
 * waits as long. `latest` is the answer to the last question, whoever asked it.
 */
export function reloadInTurn(scope: Scope, reload: () => void, latest: () => Promise<unknown>): () => void {
  let [isBusy, isDue] = [false, false]
  async function run(): Promise<void> {
    isBusy = true
    await whenAnswered(latest)
    if (scope.isEnded) return
    isDue = false
    const began = performance.now()
    reload()
    await whenAnswered(latest)
    if (scope.isEnded) return
    scope.after(performance.now() - began, () => {
      isBusy = false
      if (isDue) void run()
    })
  }
  return () => {
    isDue = true
    if (!isBusy) void run()
  }
}
