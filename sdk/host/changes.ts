/** Says in events what changed for people, so that pages need not ask for it. */
import { isEqual } from 'es-toolkit'
import type { ResourceName } from '#contract/define'
import type { ChangedRecords, StoreEvent } from '#contract/store'
import type { ListSynchronization } from '#contract/synchronization'
import type { ChangeOrigin, RecordChange } from '../interfaces'
import { placeOf } from '../storage/state'

/**
 * Pages follow these through their collection, and hear of each record what became of it. Names that are still to come
 * stand here too.
 */
const toldByRecord = new Set<string>([
  'ACTIVITIES',
  'ACTIVITIES_PER_WORKSPACE',
  'AUTOMATIONS',
  'DOCUMENT_VERSIONS_PER_WORKSPACE',
  'GROUPS',
  'LIST_ELEMENTS',
  'LIST_ENTRIES',
  'LIST_FILTERS',
  'NOTIFICATIONS',
  'RECURRENCE_RULES',
  'USER_VIEWS',
  'VIEWS',
  'WORKSPACE_VIEWS',
])
/** Pages follow each of these by itself, although it lies in a collection. */
const toldAlone = new Set<string>(['ACCESS', 'CATEGORY_SORT_ORDER', 'LIST', 'ORGANIZATION', 'USER', 'WORKSPACE'])
/**
 * Whoever follows who is in a place has loaded it. The first answer is no news, nor is the same one again, as a copy
 * brings it: each follower would load once more.
 */
const readWhole = new Set<string>(['ACCESSES_PER_LIST', 'ACCESSES_PER_WORKSPACE'])
/** Naming more costs every page more than loading what it shows. */
const maxNamed = 1000

type Kind = 'added' | 'changed' | 'removed' | 'deleted'
type Group = Record<Kind, unknown[]>
const kinds = ['added', 'changed', 'removed', 'deleted'] as const

const listIdOf = (identifiers: object) => (identifiers as { listId: number }).listId
const isLive = (record: unknown) => Boolean(record) && !(record as { deprecated_at?: string | null }).deprecated_at

function kindOf({ resource, before, after }: RecordChange): Kind {
  // Archived ones stay in sight: chats say that a message was deleted, and the inbox has an archive.
  if (after && resource.endsWith('ACTIVITY')) return before || !isLive(after) ? 'changed' : 'added'
  if (after && resource === ('NOTIFICATION' as ResourceName)) return 'changed'
  if (isLive(after)) return isLive(before) ? 'changed' : 'added'
  return after && before && !isLive(before) ? 'changed' : 'removed'
}

/**
 * Of a list that is not kept on this device, memory has what people looked at. What comes to it with the id that only
 * the server gives was read there just now: whoever asked has it, and to the others it is no news. Of what is new the
 * server tells.
 */
const wasRead = (identifiers: object, before: unknown, after: unknown, isKept: (listId: number) => boolean) =>
  before === undefined &&
  (after as { id?: number } | undefined)?.id !== undefined &&
  'listId' in identifiers &&
  !isKept(identifiers.listId as number)

export const reloadEventOf = (resource: ResourceName, listId: number): StoreEvent => ({
  name: 'resourceChanged',
  resource,
  identifiers: { listId },
  changes: { reloadNeeded: true },
})

/**
 * From now on the copy answers for a list, or no longer does. A first copy comes in as if it were read, and what was
 * being fetched for a dropped one never arrives: so pages load anew what they show.
 */
function eventsOfNewSource({ resource, identifiers, before, after }: RecordChange): StoreEvent[] {
  const isComplete = (record: unknown) =>
    Boolean((record as ListSynchronization | undefined)?.wasSynchronizedAtLeastOnce)
  if (resource !== 'LIST_SYNCHRONIZATION' || isComplete(before) === isComplete(after)) return []
  return (['LIST_ELEMENTS', 'LIST_ENTRIES', 'VIEWS'] as const).map(shown => reloadEventOf(shown, listIdOf(identifiers)))
}

/** `isKept`: whether this device keeps the list. */
export function eventsOf(
  changes: readonly RecordChange[],
  { user, isFromDevice }: ChangeOrigin,
  isKept: (listId: number) => boolean,
): StoreEvent[] {
  if (isFromDevice) return []
  const events: StoreEvent[] = []
  const groups = new Map<string, { resource: ResourceName; identifiers: object; group: Group }>()
  const tell = (resource: ResourceName, identifiers: object, changes: ChangedRecords) =>
    events.push({ name: 'resourceChanged', resource, identifiers, changes: user ? { ...changes, user } : changes })

  for (const change of changes) {
    const { resource, identifiers } = change
    const { before, after } = change as { before: unknown; after: unknown }
    const { home, scope, cellOf } = placeOf(resource)
    const cell = scope ? { [scope]: cellOf(identifiers as never) } : {}
    if (resource === 'LIST_SYNCHRONIZATION' || resource === 'WORKSPACE_SYNCHRONIZATION')
      events.push(synchronizationEvent(change), ...eventsOfNewSource(change))
    else if (toldAlone.has(resource)) tell(resource, identifiers, { [kindOf(change)]: after ?? before })
    else if (readWhole.has(resource) && (before === undefined || isEqual(before, after))) continue
    else if (!toldByRecord.has(home))
      tell(home, cell, home === resource ? { changed: after ?? null } : { reloadNeeded: true })
    else if (home !== resource) {
      if (wasRead(identifiers, before, after, isKept)) continue
      const key = `${home} ${Object.values(cell)}`
      const group: Group = groups.get(key)?.group ?? { added: [], changed: [], removed: [], deleted: [] }
      groups.set(key, { resource: home, identifiers: cell, group })
      group[kindOf(change)].push(after ?? before)
      if (resource === 'LIST_ENTRY' && !after) group.deleted.push(before)
    } else if (after && (resource !== 'LIST_ENTRIES' || isKept(listIdOf(identifiers))))
      tell(resource, identifiers, { reloadNeeded: true })
  }

  for (const { resource, identifiers, group } of groups.values()) {
    const isTooMuch = kinds.reduce((sum, kind) => sum + group[kind].length, 0) > maxNamed
    if (isTooMuch) tell(resource, identifiers, { reloadNeeded: true })
    else for (const kind of kinds) if (group[kind].length) tell(resource, identifiers, { [kind]: group[kind] })
  }
  return events
}

/** A deactivated one counts as none. */
function synchronizationEvent({ resource, identifiers, after }: RecordChange): StoreEvent {
  const name = resource === 'LIST_SYNCHRONIZATION' ? 'listSynchronizationChanged' : 'workspaceSynchronizationChanged'
  const synchronization = (after as ListSynchronization | undefined)?.deactivated_at ? undefined : after
  return { name, ...identifiers, synchronization } as StoreEvent
}
