import { Scope } from '../reactive/scope'
import { load } from './load'
import type { ConnectedStore } from './retry-when-connected'

/**
 * For work that nobody waits for and that has to be done all the same, such as filling a cache. Each call of the answer
 * begins it; what fails is tried again until it is done, or begun anew. Called with an error it begins with the next
 * connection, as after an attempt that has failed. A service that lives as long as the page names the store instead of a
 * scope.
 */
export function keepTrying(owner: Scope | ConnectedStore, work: () => Promise<unknown>): (failure?: unknown) => void {
  const [scope, store] = owner instanceof Scope ? [owner] : [new Scope('work that is tried again'), owner]
  let again: (() => Promise<void>) | undefined
  let known: Error | undefined
  async function attempt(): Promise<void> {
    const failure = known
    known = undefined
    if (failure) throw failure
    await work()
  }
  return failure => {
    if (scope.isEnded) return
    known = failure instanceof Error ? failure : undefined
    if (again) void again()
    else again = load(scope, [], attempt, store).reload
  }
}
