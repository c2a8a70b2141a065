import { isEqual } from 'es-toolkit'
import type { Background } from '#contract/backgrounds'
import type { InMemoryDb } from '../interfaces'

/** Keeps what the server answered, so that it can be shown and chosen without a connection. */
export async function takeBackgrounds<All extends readonly Background[]>(
  inMemoryDb: InMemoryDb,
  backgrounds: All,
): Promise<All> {
  await inMemoryDb.initialLoad
  await inMemoryDb.update(step => {
    for (const each of backgrounds)
      if (!isEqual(each, step.get('BACKGROUND', { id: each.id }))) step.set('BACKGROUND', { id: each.id }, each)
  })
  return backgrounds
}
