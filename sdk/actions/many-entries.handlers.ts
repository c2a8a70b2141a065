/** Changes of many entries of a list at once: those that are named, or all that match a filter. */
import { difference, isEqual, sumBy } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { EntryValues, ListEntry } from '#contract/entries'
import { maxEntriesPerRequest } from '#contract/values'
import { adjustDates } from '#shared/entries/adjust-dates'
import {
  archiveEntries,
  deleteEntries,
  type HeldReferences,
  isLeftInArchive,
  isRestorable,
  restoreEntries,
  undoOfArchiveEntries,
  undoOfRestoreEntries,
} from '#shared/entries/archive'
import { changeValuesOfEntries, keyOfBulk } from '#shared/entries/bulk'
import { type MoveToList, moveEntriesToList } from '#shared/entries/copy'
import { findEntries, uuidsOf } from '#shared/entries/rules'
import { type SavedOrder, saveSortOrder, undoOfSortOrder } from '#shared/entries/save-sort-order'
import {
  areAffectedListEntriesCached,
  type EntrySelection,
  getAffectedListEntryUuids,
  makeIsKnown,
} from '#shared/entries/selection'
import { canKeepOthers, canReplaceOthers, isDecided } from '#shared/entries/update'
import { pickFieldValues } from '#shared/entries/values'
import { asksForTags, type FilterTree } from '#shared/filters/filter-tree'
import { getListEntryNameForList } from '#shared/text/names'
import { withoutMarkup } from '#shared/text/without-markup'
import { createUUID } from '#shared/utils/random'
import {
  type AnyAction,
  type AppliedAction,
  type Collaborators,
  type Data,
  type DataState,
  type DataStep,
  defineHandlers,
} from '../interfaces'
import { entryData, entryStep } from './entry-data'
import { areFieldsHeld, isListKept, takeEntries, undoOfNewEntries } from './entry-rules'
import { findKnownUntil, knowing } from './known-until'
import { tellOfLeftBehind } from './left-behind'
import { tellOfGoneEntries } from './left-out'
import { maxUndoneEntries } from './undo'

interface Selected extends Based {
  listEntryUuids: readonly unknown[]
  filter?: object | null | undefined
}

const isLive = (entry: ListEntry) => !entry.deprecated_at
const isArchived = (entry: ListEntry) => Boolean(entry.deprecated_at)

function selectionOf(
  data: Data,
  listId: number,
  { listEntryUuids, filter, ...given }: Selected,
  invert = false,
  isCandidate = isLive,
): EntrySelection {
  const named = { listEntryUuids: listEntryUuids as string[], filter: (filter ?? null) as FilterTree | null }
  const userTagAssignments = asksForTags(named.filter) ? (data.get('USER_TAG_ASSIGNMENTS', {}) ?? []) : undefined
  const userId = data.get('CURRENT_USER', {})?.id
  const isKnown = makeIsKnown(baseOf(given), userId)
  const isMeant = (entry: ListEntry) => isCandidate(entry) && isKnown(entry)
  return {
    listId,
    ...named,
    invert,
    isCandidate: isMeant,
    userTagAssignments,
    isListComplete: isListKept(data, { listId }),
  }
}

/**
 * Settles which entries are meant while the user sees them: by the time that the change arrives, "all" can be others. Where
 * the list is not held, the server is told until when the user knew it.
 */
function settleSelection<Payload extends Selected>(
  data: Data,
  collaborators: Pick<Collaborators, 'tavrikFetch'>,
  {
    identifiers: { listId },
    payload,
    timestamp,
  }: { identifiers: { listId: number }; payload: Payload; timestamp: string },
  flag: keyof Payload,
  isCandidate = isLive,
): Payload {
  const isAll = payload[flag] === true
  // Named by whoever saw that all of them pass a filter.
  if (!isAll && !payload.filter) return payload.base ? knowing(data, collaborators, listId, payload) : payload
  const listEntryUuids = getAffectedListEntryUuids(
    entryData(data, timestamp),
    selectionOf(data, listId, payload, isAll, isCandidate),
  )
  // What was archived before the copy was made is no part of it.
  const isHeld = isCandidate === isLive
  if (isHeld && listEntryUuids && listEntryUuids.length <= maxEntriesPerRequest)
    return knowing(data, collaborators, listId, { ...payload, listEntryUuids, filter: null, [flag]: false })
  return knowing(data, collaborators, listId, payload)
}

const restoredBy = (data: Data, listId: number, payload: Selected & { shouldRestoreAll?: boolean }): EntrySelection =>
  selectionOf(data, listId, payload, payload.shouldRestoreAll, isRestorable(payload.shouldRestoreAll))

/**
 * What is deleted never comes back. So of what was archived since the copy was brought up to date, only that is meant which
 * the user sees in the archive: with what they archived goes what others have put below it meanwhile.
 */
function nameOwnChanges(
  data: Data,
  { inMemoryDb }: Pick<Collaborators, 'inMemoryDb'>,
  { identifiers: { listId }, timestamp }: AppliedAction<'DELETE_LIST_ENTRIES'>,
  payload: AppliedAction<'DELETE_LIST_ENTRIES'>['payload'],
): typeof payload {
  const { shouldDeleteAll } = payload
  const base = baseOf(payload)
  if (!base.until || !isListKept(data, { listId })) return payload
  const confirmed = inMemoryDb.getData()
  const selection = selectionOf(data, listId, payload, shouldDeleteAll, isArchived)
  const isConfirmed = makeIsKnown({ until: base.until, own: [] }, undefined)
  const own = getAffectedListEntryUuids(entryData(data, timestamp), selection)?.filter(uuid => {
    const entry = data.get('LIST_ENTRY', { listId, uuid })
    return entry && !(isConfirmed(entry) && entry === confirmed.get('LIST_ENTRY', { listId, uuid }))
  })
  if (!own || own.length > maxEntriesPerRequest) return payload
  if (!shouldDeleteAll) return { ...payload, base: { ...base, own } }
  // Nor what they see in the list: the server may not have restored it, say.
  const live = [...(data.get('LIST_ENTRIES', { listId })?.values() ?? [])].filter(isLive)
  const isArchivedThere = ({ uuid }: ListEntry) => confirmed.get('LIST_ENTRY', { listId, uuid })?.deprecated_at
  const spared = live.length <= maxUndoneEntries ? live : live.filter(isArchivedThere)
  const listEntryUuids = [...payload.listEntryUuids, ...spared.map(({ uuid }) => uuid)]
  return { ...payload, listEntryUuids, base: { ...base, own } }
}

/** Nobody changes what they see in the archive, nor takes people or links away where others put them later. */
function leaveOutUntouched(
  data: Data,
  { identifiers: { listId } }: AppliedAction<'BULK_ACTION_LIST_ENTRIES'>,
  payload: AppliedAction<'BULK_ACTION_LIST_ENTRIES'>['payload'],
): typeof payload {
  const { bulkAction, selectAll, filter, listElementId } = payload
  const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(({ id }) => id === listElementId)
  if (selectAll || filter || !element) return payload
  const removed = [payload.value].flat()
  const isTouched = (uuid: unknown) => {
    const entry = data.get('LIST_ENTRY', { listId, uuid: uuid as string })
    const held = entry?.[keyOfBulk(element)]
    if (entry?.deprecated_at) return false
    return bulkAction !== 'remove' || !Array.isArray(held) || held.some(id => removed.includes(id))
  }
  return { ...payload, listEntryUuids: payload.listEntryUuids.filter(isTouched) }
}

/** In characters. Longer texts are replaced as they are by then. */
const maxSeenLength = 5_000_000
/**
 * What a field holds in entries in which a value takes its place: what others write there until it arrives stays where it
 * has room for both. Else the user hears what they replace.
 */
function findSeen(
  data: Data,
  { identifiers: { listId }, payload }: AppliedAction<'BULK_ACTION_LIST_ENTRIES'>,
): object | undefined {
  const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(
    ({ id }) => id === payload.listElementId,
  )
  if (payload.bulkAction !== 'set' || payload.selectAll || payload.filter || !element) return undefined
  const key = keyOfBulk(element)
  const uuids = payload.listEntryUuids as string[]
  const entries = uuids.map(uuid => data.get('LIST_ENTRY', { listId, uuid }))
  const isAsked = canKeepOthers([element], key) || canReplaceOthers([element], key)
  if (!isAsked || entries.includes(undefined)) return undefined
  const held = entries.flatMap(entry => {
    const value = entry?.[key] as string | unknown[] | number | boolean | null | undefined
    return entry && value != null && !isEqual(value, []) && value !== '' ? [[entry.uuid, value] as const] : []
  })
  const length = sumBy(held, ([, value]) => (typeof value === 'object' || typeof value === 'string' ? value.length : 1))
  return length > maxSeenLength ? undefined : Object.fromEntries(held)
}

/** Nothing is changed as quickly here as there. */
const canBeChanged = (data: Data, selection: EntrySelection): boolean =>
  (!selection.invert && selection.listEntryUuids.length === 0) ||
  areAffectedListEntriesCached(entryData(data), selection)

/** Sets the former values of everything that such a change changes. */
function undoOfValues(data: DataState, listId: number, change: (step: DataStep) => unknown): AnyAction[] | null {
  const elements = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
  const staysWritten = (name: string) => canKeepOthers(elements, name) || isDecided(elements, name)
  const formerOf = (now: ListEntry, old: ListEntry) =>
    Object.entries(pickFieldValues(elements, now)).flatMap(([name, value]) => {
      const former = old[name as keyof EntryValues]
      return isEqual(value, former) ? [] : [[name, former ?? null] as const]
    })

  // Where they are too many, the rest is not worked out: that held up the store for seconds.
  const changed = new Set<string>()
  const tooMany = new Error('Too many to take back')
  const counting = (step: DataStep): DataStep => ({
    get: (resource, identifiers) => step.get(resource, identifiers),
    set(resource, identifiers, value) {
      step.set(resource, identifiers, value)
      if (resource !== 'LIST_ENTRY' || !value) return
      const now = value as ListEntry
      const old = data.get('LIST_ENTRY', { listId: now.listId, uuid: now.uuid })
      if (old && formerOf(now, old).length) changed.add(now.uuid)
      if (changed.size > maxUndoneEntries) throw tooMany
    },
  })
  try {
    return data
      .change(step => void change(counting(step)))
      .changes.flatMap(({ resource, identifiers, before, after }): AnyAction[] => {
        if (resource !== 'LIST_ENTRY') return []
        const former = Object.fromEntries(formerOf(after as ListEntry, before as ListEntry)) as EntryValues
        const names = Object.keys(former) as (keyof EntryValues)[]
        // What others write there until then is no part of this change.
        const written = names.filter(staysWritten).map(name => [name, (after as ListEntry)[name] ?? null] as const)
        return names.length
          ? [
              {
                action: 'UPDATE_LIST_ENTRY',
                identifiers: identifiers as { listId: number; uuid: string },
                // Each is named that followed from another.
                payload: { ...former, base: { values: Object.fromEntries(written) as EntryValues, undoes: 'step' } },
              },
            ]
          : []
      })
  } catch (error) {
    if (error === tooMany) return null
    throw error
  }
}

/** Of the server, for changes of many entries. */
const usualReturnLimit = 100
const readWords = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? withoutMarkup(String(value)) : ''

export default defineHandlers(collaborators => ({
  DEPRECATE_LIST_ENTRIES: {
    narrow: (data, action) => settleSelection(data, collaborators, action, 'shouldDeleteAll'),
    isOptimisticUpdatePossible: (data, { identifiers: { listId }, payload }) =>
      canBeChanged(data, selectionOf(data, listId, payload, payload.shouldDeleteAll)),
    optimistic(step, { identifiers: { listId }, payload, timestamp }) {
      const { deprecatedAt, removeEntriesFromReferences, shouldDeleteAll } = payload
      const listEntryUuids =
        getAffectedListEntryUuids(entryData(step, timestamp), selectionOf(step, listId, payload, shouldDeleteAll)) ?? []
      if (listEntryUuids.length > maxUndoneEntries) return
      archiveEntries(entryStep(step, { timestamp }), {
        listId,
        // What a colleague has archived meanwhile stays theirs, as on the server: "restore all" means one's own.
        listEntryUuids: listEntryUuids.filter(uuid => !step.get('LIST_ENTRY', { listId, uuid })?.deprecated_at),
        deprecatedAt,
        removeEntriesFromReferences,
      })
    },
    getUndoAction(data, { identifiers: { listId }, payload }) {
      const listEntryUuids = getAffectedListEntryUuids(
        entryData(data),
        selectionOf(data, listId, payload, payload.shouldDeleteAll),
      )
      const { removeEntriesFromReferences } = payload
      return (
        listEntryUuids && undoOfArchiveEntries(entryData(data), { listId, listEntryUuids, removeEntriesFromReferences })
      )
    },
    save: ({ ask, identifiers: { listId }, payload }) =>
      ask('PUT lists/:listAllId/entries-bulk/deprecate', payload, { listAllId: listId }),
    merge: takeEntries,
  },
  RESTORE_LIST_ENTRIES: {
    narrow: (data, action) =>
      settleSelection(data, collaborators, action, 'shouldRestoreAll', isRestorable(action.payload.shouldRestoreAll)),
    isOptimisticUpdatePossible: (data, { identifiers: { listId }, payload }) =>
      canBeChanged(data, restoredBy(data, listId, payload)),
    optimistic(step, { identifiers: { listId }, payload, timestamp }) {
      const known = entryData(step, timestamp)
      const listEntryUuids = getAffectedListEntryUuids(known, restoredBy(step, listId, payload)) ?? []
      const restored = findEntries(known, listId, listEntryUuids).filter(
        entry => !isLeftInArchive(known, payload, entry),
      )
      restoreEntries(entryStep(step, { timestamp }), {
        listId,
        listEntryUuids: uuidsOf(restored),
        references: payload.references as HeldReferences,
      })
    },
    getUndoAction(data, { identifiers: { listId }, payload }) {
      const listEntryUuids = getAffectedListEntryUuids(entryData(data), restoredBy(data, listId, payload))
      if (!listEntryUuids) return null
      const references = payload.references as HeldReferences | undefined
      // So many are not shown as archived before the server has answered.
      const base = listEntryUuids.length > maxUndoneEntries ? payload.base : undefined
      const until = findKnownUntil(data, collaborators, listId)
      return undoOfRestoreEntries(entryData(data), { listId, listEntryUuids, references, base }, until)
    },
    save: ({ ask, identifiers: { listId }, payload }) =>
      ask('PUT lists/:listAllId/entries-bulk/restore', payload, { listAllId: listId }),
    merge: takeEntries,
  },
  DELETE_LIST_ENTRIES: {
    narrow: (data, action) =>
      nameOwnChanges(
        data,
        collaborators,
        action,
        settleSelection(data, collaborators, action, 'shouldDeleteAll', isArchived),
      ),
    isOptimisticUpdatePossible: (data, { identifiers: { listId }, payload }) =>
      canBeChanged(data, selectionOf(data, listId, payload, payload.shouldDeleteAll, isArchived)),
    optimistic(step, { identifiers: { listId }, payload, timestamp }) {
      const selection = selectionOf(step, listId, payload, payload.shouldDeleteAll, isArchived)
      const listEntryUuids = getAffectedListEntryUuids(entryData(step, timestamp), selection) ?? []
      deleteEntries(entryStep(step, { timestamp }), { listId, listEntryUuids })
    },
    optimisticServerResponse: (_, { identifiers: { listId }, payload }) =>
      payload.shouldDeleteAll ? [] : (payload.listEntryUuids as string[]).map(uuid => ({ listId, uuid })),
    save: ({ ask, identifiers: { listId }, payload }) =>
      ask('PUT lists/:listAllId/entries-bulk/delete', payload, { listAllId: listId }),
    merge(step, deleted) {
      for (const { listId, uuid } of deleted) step.set('LIST_ENTRY', { listId, uuid }, null)
    },
  },
  MOVE_LIST_ENTRIES_TO_LIST: {
    narrow: (data, action) => settleSelection(data, collaborators, action, 'shouldMoveAll'),
    isOptimisticUpdatePossible: (
      data,
      { identifiers, payload: { shouldMoveAll, listEntryUuidMap, targetListId, listEntryUuids } },
    ) =>
      !shouldMoveAll &&
      Object.keys(listEntryUuidMap ?? {}).length === listEntryUuids.length &&
      // Of a part of them nobody is to be told that it was all.
      listEntryUuids.every(uuid => data.get('LIST_ENTRY', { listId: identifiers.listId, uuid: uuid as string })) &&
      [identifiers.listId, targetListId].every(
        listId => data.get('LIST', { id: listId }) && areFieldsHeld(data, { listId }),
      ),
    optimistic: (step, { identifiers, payload, timestamp }) =>
      void moveEntriesToList(entryStep(step, { timestamp }), {
        ...identifiers,
        ...(payload as Omit<MoveToList, 'listId'>),
      }),
    /** What was made of them in the other list. */
    optimisticServerResponse: (data, { payload: { listEntryUuidMap, targetListId } }) =>
      findEntries(entryData(data), targetListId, Object.values((listEntryUuidMap ?? {}) as Record<string, string>)),
    async save({ ask, identifiers: { listId }, payload }) {
      const made = await ask('PUT lists/:listAllId/entries-bulk/move', payload, { listAllId: listId })
      await tellOfLeftBehind(collaborators, ask, { listId, payload, made })
      return made
    },
    merge: takeEntries,
    getErrorMessage(data, { identifiers, payload: { listEntryUuids, shouldMoveAll, deprecateSourceEntries } }) {
      const list = data.get('LIST', { id: identifiers.listId }) ?? null
      const did = deprecateSourceEntries ? 'MOVING' : 'COPYING'
      const translateValues = {
        entryType: 'custom',
        entryName: getListEntryNameForList({ list }),
        entryNamePlural: getListEntryNameForList({ list, plural: true }),
      }
      return {
        translateId: `LIST_ENTRIES.ERRORS.${did}_${shouldMoveAll || listEntryUuids.length > 1 ? 'MULTIPLE_ENTRIES' : 'ONE_ENTRY'}_FAILED`,
        translateValues,
      }
    },
  },
  // The server names the copies, so nothing can be shown before.
  COPY_LIST_ENTRIES: {
    narrow(data, action) {
      const payload = settleSelection(data, collaborators, action, 'shouldCopyAll')
      const named = payload.listEntryUuids as string[]
      if (payload.listEntryUuidMap || payload.shouldCopyAll || payload.filter || named.length > maxUndoneEntries)
        return payload
      return { ...payload, listEntryUuidMap: Object.fromEntries(named.map(uuid => [uuid, createUUID()])) }
    },
    /** With all that lies below them. */
    getUndoAction: (data, { identifiers: { listId }, payload: { listEntryUuidMap } }) =>
      listEntryUuidMap
        ? undoOfNewEntries(data, collaborators, listId, Object.values(listEntryUuidMap) as string[])
        : null,
    async save({ ask, identifiers: { listId }, payload }) {
      const made = await ask('PUT lists/:listAllId/entries-bulk/copy', payload, { listAllId: listId })
      await tellOfLeftBehind(collaborators, ask, { listId, payload, made })
      return made
    },
    merge: takeEntries,
  },
  BULK_ACTION_LIST_ENTRIES: {
    narrow(data, action) {
      const payload = leaveOutUntouched(data, action, settleSelection(data, collaborators, action, 'selectAll'))
      const base = baseOf(payload)
      const values = base.values ?? findSeen(data, { ...action, payload })
      return knowing(data, collaborators, action.identifiers.listId, { ...payload, base: { ...base, values } })
    },
    isOptimisticUpdatePossible: (data, { identifiers: { listId }, payload }) =>
      areFieldsHeld(data, { listId }) && canBeChanged(data, selectionOf(data, listId, payload, payload.selectAll)),
    optimistic: (step, action) => void changeInBulk(step, action),
    getUndoAction: (data, action) => undoOfValues(data, action.identifiers.listId, step => changeInBulk(step, action)),
    async save({ data, ask, noteReplaced, identifiers, payload: { listElementId, bulkAction, ...body } }) {
      const { listId } = identifiers
      const address = { listAllId: listId, elementAllId: listElementId, bulkAction }
      const answer = await ask('PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction', body, address)
      noteReplaced(answer)
      const words = bulkAction === 'set' && !baseOf(body).undoes ? readWords(body.value) : ''
      const named = words && !body.selectAll ? (body.listEntryUuids as string[]) : []
      // A full answer leaves out others that are there.
      const missing = answer.length < (body.returnLimit ?? usualReturnLimit) ? difference(named, uuidsOf(answer)) : []
      const titles = new Map(missing.map(uuid => [uuid, data.get('LIST_ENTRY', { listId, uuid })?.displayString]))
      await tellOfGoneEntries(collaborators, ask, { titles, value: words, listId })
      return answer.map(({ replacedValues: _, ...entry }) => entry as ListEntry)
    },
    merge: takeEntries,
    /** Of choices and people there is nothing to copy. */
    readTyped: async ({ payload: { value } }) => readWords(value),
  },
  // Only the server has all that the dates follow from. What can be taken back is what would follow from the entries here.
  ADJUST_DATES_FOR_DEPENDENCIES: {
    getUndoAction(data, { identifiers: { listId }, payload, timestamp }) {
      if (!isListKept(data, { listId }) || !areFieldsHeld(data, { listId })) return null
      const elements = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
      const adjust = (step: DataStep) => adjustDates(entryStep(step, { timestamp }), { listId, elements, ...payload })
      return undoOfValues(data, listId, adjust)
    },
    save({ ask, identifiers, payload: { dependencyElementAllId, dateElementAllId, ...body } }) {
      const address = { listAllId: identifiers.listId, dependencyElementAllId, dateElementAllId }
      return ask('PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId', body, address)
    },
    merge: takeEntries,
  },
  SAVE_VOLATILE_LIST_SORT_ORDER: {
    isOptimisticUpdatePossible: (data, { identifiers }) => isListKept(data, identifiers),
    optimistic: (step, { identifiers, payload, timestamp }) =>
      saveSortOrder(entryStep(step, { timestamp }), { ...identifiers, ...payload } as SavedOrder),
    getUndoAction: (data, { identifiers, payload }) =>
      isListKept(data, identifiers)
        ? undoOfSortOrder(entryData(data), { ...identifiers, ...payload } as SavedOrder, maxUndoneEntries)
        : null,
    optimisticServerResponse: () => ({ isSaved: true }),
    save: ({ ask, identifiers: { listId }, payload }) =>
      ask('PUT lists/:listAllId/entries/sort', payload, { listAllId: listId }),
    // The entries are as the order made them.
    merge() {},
  },
}))

function changeInBulk(
  step: DataStep,
  { identifiers: { listId }, payload, timestamp }: AppliedAction<'BULK_ACTION_LIST_ENTRIES'>,
): void {
  const { listElementId, bulkAction, value, replaceWith, selectAll } = payload
  const listEntryUuids =
    getAffectedListEntryUuids(entryData(step, timestamp), selectionOf(step, listId, payload, selectAll)) ?? []
  changeValuesOfEntries(entryStep(step, { timestamp }), {
    listId,
    listEntryUuids,
    listElementId,
    bulkAction,
    value,
    replaceWith,
    base: baseOf(payload),
  })
}
