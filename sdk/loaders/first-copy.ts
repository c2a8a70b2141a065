import type { Collaborators } from '../interfaces'

/**
 * On a new device all that belongs to the person comes in one run. Whoever needs a part of it takes that as soon as it
 * is here, and asks for nothing themselves: another run may be under way already.
 */
export async function awaitFirstCopy(
  { optimisticState, command }: Pick<Collaborators, 'optimisticState' | 'command'>,
  isHere: () => boolean,
): Promise<void> {
  if (isHere()) return
  let stop = () => {}
  const arrival = new Promise<void>(resolve => {
    stop = optimisticState.onChange(() => isHere() && resolve())
  })
  await Promise.race([command('syncAllUserResources', undefined), arrival]).finally(stop)
}
