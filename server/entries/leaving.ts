/**
 * Who sees only some entries has to hear when one of them turns into one of the others: to them it is deleted. So is what
 * they sent with a form, if it is none of theirs: their device holds it since. Whoever has put it out of their own sight is
 * told so.
 */
import { groupBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { shorten } from '#shared/text/shorten'
import { findPlacedPublicLists } from '../accesses/records'
import { findRestrictedAccesses } from '../accesses/restricted'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import { findRight, listTarget, permits } from '../rights/rights'
import type { Database, Tell } from '../runtime'
import { findListsReferringTo, findReferred, findReferringLists } from './follow-references'
import { heldLists } from './held-lists'
import { hasMovedOutOfReadScope } from './put-out-of-sight'
import { noteGone } from './rows'
import { compileRestrictions } from './visible-list'

type EntryChange = ResourceChange & { resource: 'LIST_ENTRY' }
const ofEntries = (changes: readonly ResourceChange[]) =>
  changes.filter((change): change is EntryChange => change.resource === 'LIST_ENTRY')
const listIdOf = ({ before, after }: EntryChange) => ((after ?? before) as ListEntry).listId

export function noteLeaving(
  { database, caller, now }: Pick<Consequence, 'database' | 'caller' | 'now'>,
  changes: readonly ResourceChange[],
): void {
  for (const [listId, changed] of Object.entries(groupBy(ofEntries(changes), listIdOf))) {
    for (const { sees, restrictionsId, userId } of findRestricted(database, Number(listId))) {
      const wasHeld = ({ before, after }: EntryChange) => (before ? sees(before) : after?.created_by === userId)
      const isOwnDoing = userId != null && userId === caller.user?.id
      // What they go on doing with it follows the first change.
      const wasWithinReach = ({ before }: EntryChange) =>
        before !== undefined && isOwnDoing && hasMovedOutOfReadScope({ database, caller }, { restrictionsId }, before)
      for (const change of changed)
        if (change.after && !sees(change.after) && (wasHeld(change) || wasWithinReach(change)))
          noteGone(database, change.after, now, { restrictionsId, userId: isOwnDoing ? userId : null })
    }
  }
}

/** Whom an access shows only some entries of a list, and which. */
export function findRestricted(database: Database, listId: number) {
  return findRestrictedAccesses(database, listId).map(access => {
    const user = access.userId ? readAccount(database, access.userId) : undefined
    return {
      restrictionsId: access.restrictionsId,
      userId: access.userId,
      sees: compileRestrictions({ database, caller: { user } }, access, heldLists(database).open(listId)),
    }
  })
}

/** An entry may have changed several times: what counts is how it was, and how it is now. */
function joinChanges(changes: readonly EntryChange[]): Pick<EntryChange, 'before' | 'after'>[] {
  const joined = new Map<string, Pick<EntryChange, 'before' | 'after'>>()
  for (const { before, after } of changes) {
    const { uuid } = (after ?? before) as ListEntry
    joined.set(uuid, { before: (joined.get(uuid) ?? { before }).before, after })
  }
  return [...joined.values()]
}

/** Others show the titles of those that they refer to, as far as their reader sees them. */
export function promptForReferences(
  { database, changes }: Pick<Consequence, 'database' | 'changes'>,
  tell: Tell,
): void {
  for (const listId of findListsReferringTo(database, [...findPlacedPublicLists(changes)]))
    tell.viewers('LIST', { id: listId }, { messagetype: 'sync', modelName: 'references', listIdentifier: listId })
  for (const [id, changed] of Object.entries(groupBy(ofEntries(changes), listIdOf))) {
    const restricted = findRestricted(database, Number(id))
    if (!restricted.length) continue
    const referred = new Set(
      findReferred(
        database,
        changed.flatMap(({ after }) => after ?? []),
      ).map(({ uuid }) => uuid),
    )
    const uuids = new Set<string>()
    const readers = new Set<number>()
    for (const { before, after } of joinChanges(changed)) {
      if (!before || !after || !referred.has(after.uuid)) continue
      for (const { userId, sees } of restricted) {
        if (userId == null || sees(before) === sees(after)) continue
        uuids.add(after.uuid)
        readers.add(userId)
      }
    }
    if (!uuids.size) continue
    for (const listId of findReferringLists(database, [...uuids]))
      tell.viewers('LIST', { id: listId }, ({ user }) =>
        user && readers.has(user.id)
          ? { messagetype: 'sync', modelName: 'references', listIdentifier: listId }
          : undefined,
      )
  }
}

/** Handing an entry over is a normal thing, but nobody is to wonder where it is. */
export function promptForLeaving(
  { database, caller, changes }: Pick<Consequence, 'database' | 'caller' | 'changes'>,
  tell: Tell,
): void {
  for (const [id, changed] of Object.entries(groupBy(ofEntries(changes), listIdOf))) {
    const listId = Number(id)
    const right = findRestrictedAccesses(database, listId).length
      ? findRight({ database, caller }, listTarget(listId))
      : undefined
    if (!right?.entryRestrictions || !permits(right, 'getListEntries')) continue
    const sees = compileRestrictions({ database, caller }, right, heldLists(database).open(listId))
    const left = joinChanges(changed).flatMap(({ before, after }) =>
      before && after && !after.deprecated_at && sees(before) && !sees(after) ? after : [],
    )
    const told = { count: String(left.length), title: shorten(left[0]?.displayString) }
    if (left.length) tell.asker('outOfSight', String(new URLSearchParams(told)))
  }
}
