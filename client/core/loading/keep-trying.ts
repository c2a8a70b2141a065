import { TavrikError } from '#shared/errors/errors'
import type { Scope } from '../reactive/scope'
import { type ConnectedStore, retryWhenConnected } from './retry-when-connected'

/**
 * Work that nobody waits for and that has to be done all the same, such as filling a cache: it begins now, and what fails
 * is tried again. The answer begins it anew, as when its data has changed; a run that was overtaken counts no more.
 */
export function keepTrying(scope: Scope, work: () => Promise<unknown>, store?: ConnectedStore): () => void {
  let failure: TavrikError | undefined
  let latest = 0
  async function run(): Promise<void> {
    const turn = ++latest
    const outcome = await work().then(
      () => undefined,
      error => {
        if (!(error instanceof TavrikError)) console.warn('Tried again later', error)
        return TavrikError.from(error)
      },
    )
    if (turn === latest) failure = outcome
  }
  retryWhenConnected(scope, () => (failure ? [failure] : []), run, store)
  void run()
  return () => void run()
}
