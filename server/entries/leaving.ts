/**
 * Who sees only some entries has to hear when one of them turns into one of the others: to them it is deleted. So is what
 * they sent with a form, if it is none of theirs: their device holds it since.
 */
import { groupBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { findRestrictedAccesses } from '../accesses/restricted'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import type { Database } from '../runtime'
import { heldLists } from './held-lists'
import { noteGone } from './rows'
import { compileRestrictions } from './visible-list'

type EntryChange = ResourceChange & { resource: 'LIST_ENTRY' }

export function noteLeaving(
  { database, now }: Pick<Consequence, 'database' | 'now'>,
  changes: readonly ResourceChange[],
): void {
  const ofEntries = changes.filter((change): change is EntryChange => change.resource === 'LIST_ENTRY')
  for (const [listId, changed] of Object.entries(
    groupBy(ofEntries, ({ before, after }) => ((after ?? before) as ListEntry).listId),
  )) {
    for (const { sees, restrictionsId, userId } of findRestricted(database, Number(listId))) {
      const wasHeld = ({ before, after }: EntryChange) => (before ? sees(before) : after?.created_by === userId)
      for (const change of changed)
        if (change.after && wasHeld(change) && !sees(change.after))
          noteGone(database, change.after, now, restrictionsId)
    }
  }
}

function findRestricted(database: Database, listId: number) {
  return findRestrictedAccesses(database, listId).map(access => {
    const user = access.userId ? readAccount(database, access.userId) : undefined
    return {
      restrictionsId: access.restrictionsId,
      userId: access.userId,
      sees: compileRestrictions({ database, caller: { user } }, access, heldLists(database).open(listId)),
    }
  })
}
