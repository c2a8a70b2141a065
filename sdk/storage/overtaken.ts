import type { ResourceName } from '#contract/define'
import type { InMemoryDb } from '../interfaces'

/**
 * For an answer that takes the place of all that is held of these resources. Where a push, or the answer to a change,
 * has overtaken it, it may know nothing of that and would take it back: then it is asked for again.
 */
export async function askUntilCurrent<T>(
  inMemoryDb: Pick<InMemoryDb, 'getData'>,
  resources: readonly ResourceName[],
  ask: () => Promise<T>,
  owner: object = {},
): Promise<T> {
  for (;;) {
    const before = inMemoryDb.getData()
    const answer = await ask()
    if (
      resources.every(
        resource => before.get(resource, owner as never) === inMemoryDb.getData().get(resource, owner as never),
      )
    )
      return answer
  }
}
