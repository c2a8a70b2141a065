/** Takes along what hangs on entries and places, after whatever has changed them. */
import { groupBy, memoize } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { EntryOrigin } from '#shared/entries/data'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { withoutVanished } from '../activities/lasting'
import { openActivityReadScope } from '../activities/read-scope'
import type { Consequence } from '../consequences'
import { findRecords } from '../lists/records'
import { findOrganizationId, listTarget, workspaceTarget } from '../rights/rights'
import { answersTo } from './areas'
import type { BelongingContext, ChangeOfOrganization, Successor } from './define-belongings'
import { Translation } from './translation'

const eventOf = { move: 'moved', copy: 'copied', repetition: 'repeated' } as const satisfies Record<
  EntryOrigin['by'],
  string
>
type Succession = (typeof eventOf)[EntryOrigin['by']]
type Fate = 'archived' | 'restored' | 'deleted'

function sortEntryChanges(changes: readonly ResourceChange[]) {
  const successors: Record<Succession, Successor[]> = { moved: [], copied: [], repeated: [] }
  const entries: Record<Fate, ListEntry[]> = { archived: [], restored: [], deleted: [] }
  for (const change of changes) {
    if (change.resource !== 'LIST_ENTRY') continue
    const { before, after, origin } = change
    if (before && !after) entries.deleted.push(before)
    // A copy that is there already gets what came while the other one waited for those below it.
    else if (after && origin && (!before || origin.by === 'move'))
      successors[eventOf[origin.by]].push({ original: origin.entry, copy: after, fields: origin.fields })
    else if (before && after && Boolean(before.deprecated_at) !== Boolean(after.deprecated_at))
      entries[after.deprecated_at ? 'archived' : 'restored'].push(after)
  }
  // They have moved: what hung on them went along, or stays for good reason.
  entries.archived = entries.archived.filter(({ movedTo }) => !movedTo)
  return { successors, entries }
}

/** Of all that one write changed, or of what a consequence of it has made. */
export function followEntries(
  consequence: Consequence,
  changes: readonly ResourceChange[] = consequence.changes,
): ResourceChange[] {
  const { successors, entries } = sortEntryChanges(withoutVanished(changes))
  const sightOf = memoize((userId: number) => {
    const user = readAccount(consequence.database, userId)
    return user && openActivityReadScope({ database: consequence.database, caller: { user } })
  })
  const translation = new Translation()
  const what: BelongingContext = {
    ...consequence,
    translation,
    sees: (userId, { listId, uuid }) => sightOf(userId)?.seesEntry(listId, uuid) ?? false,
  }
  const made: ResourceChange[] = []
  for (const event of ['moved', 'copied', 'repeated'] as const) {
    for (const { original, copy } of successors[event]) translation.add('entry', original, copy)
    if (successors[event].length)
      for (const follow of answersTo('entry', event)) made.push(...follow(what, successors[event]))
  }
  for (const event of ['archived', 'restored', 'deleted'] as const)
    if (entries[event].length)
      for (const follow of answersTo('entry', event)) made.push(...follow(what, entries[event]))
  return made
}

/** Lists that went to another organization, by themselves or with their folder. */
function findMovesOfOrganization({ database, changes }: Consequence): ChangeOfOrganization[] {
  const moved = changes.flatMap((change): ChangeOfOrganization[] => {
    if (change.resource === 'WORKSPACE' && change.before && change.after) {
      const [from = null, to = null] = [change.before.organizationId, change.after.organizationId]
      const lists = from === to ? [] : findRecords(database, 'lists', 'workspaceId = ?', change.after.id)
      return lists.length ? [{ listIds: lists.map(({ id }) => id), from, to }] : []
    }
    if (change.resource !== 'LIST' || !change.before || !change.after) return []
    const { before, after } = change
    if (before.workspaceId === after.workspaceId) return []
    const from = findOrganizationId(database, workspaceTarget(before.workspaceId)) ?? null
    const to = findOrganizationId(database, listTarget(after.id)) ?? null
    return from === to ? [] : [{ listIds: [after.id], from, to }]
  })
  // Together: a rule may name lists of several folders.
  return Object.values(groupBy(moved, ({ from, to }) => `${from} ${to}`)).map(group => ({
    ...(group[0] as ChangeOfOrganization),
    listIds: group.flatMap(({ listIds }) => listIds),
  }))
}

export function followLists(consequence: Consequence): ResourceChange[] {
  for (const { resource, before, after } of consequence.changes)
    if (resource === 'LIST' && before && after && before.workspaceId !== after.workspaceId)
      for (const follow of answersTo('list', 'moved')) follow(consequence, after)
  return findMovesOfOrganization(consequence).flatMap(moved =>
    answersTo('list', 'changedOrganization').flatMap(follow => follow(consequence, moved)),
  )
}
