import type { Collaborators } from '../interfaces'

type CopyingStore = Pick<Collaborators, 'optimisticState' | 'command'>

/** By store: the run that the first of them has begun. */
const runs = new WeakMap<CopyingStore['optimisticState'], Promise<unknown>>()

/**
 * On a new device all that belongs to the person comes in one run. Whoever needs a part of it takes that as soon as it
 * is here, and asks for nothing themselves: another run may be under way already.
 */
export async function awaitFirstCopy({ optimisticState, command }: CopyingStore, isHere: () => boolean): Promise<void> {
  if (isHere()) return
  let stop = () => {}
  const arrival = new Promise<void>(resolve => {
    stop = optimisticState.onChange(() => isHere() && resolve())
  })
  const begin = () => {
    const run = command('syncAllUserResources', undefined).finally(() => runs.delete(optimisticState))
    runs.set(optimisticState, run)
    return run
  }
  const present = runs.get(optimisticState)
  try {
    await Promise.race([present ?? begin(), arrival])
    // It may have been that of somebody who has left meanwhile.
    if (present && !isHere()) await Promise.race([runs.get(optimisticState) ?? begin(), arrival])
  } finally {
    stop()
  }
}
