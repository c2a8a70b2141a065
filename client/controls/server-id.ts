import { type Scope, text } from '#client/core'
import type { ListEntry } from '#contract/entries'

/**
 * What the server calls an entry. One that was made without a connection has no such number yet: then the user is told,
 * and the answer is undefined.
 */
export async function findServerId(
  scope: Scope,
  { id, listId, uuid }: Pick<ListEntry, 'id' | 'listId' | 'uuid'>,
): Promise<number | undefined> {
  // It may have got one since it was shown.
  const known = id ?? (await scope.service('TavrikStore').entry({ listId, uuid }).load()).id
  if (known === undefined) {
    const message = text('ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION')
    const isSolved$ = scope.service('TavrikStore').isOnline$
    scope.service('ToastService').error(text('ERRORS.NOT_AVAILABLE_OFFLINE.NAME'), { message, isSolved$ })
  }
  return known
}
