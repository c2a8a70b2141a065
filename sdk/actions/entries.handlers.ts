/** Changes of single entries. What they make of the data is written once, for store and server, in `SharedUtils/entries`. */
import type { ListEntry, UpdatedEntry } from '#contract/entries'
import { archiveEntries, restoreEntries, undoOfArchiveEntries, undoOfRestoreEntries } from '#shared/entries/archive'
import { createEntry } from '#shared/entries/create'
import { reorderEntry, undoOfReorderEntry } from '#shared/entries/reorder'
import { reduceListEntryCreateOptionsToDatabaseRelevantData } from '#shared/entries/sent-values'
import { undoOfUpdateEntry } from '#shared/entries/undo-update'
import { updateEntry } from '#shared/entries/update'
import { TavrikError } from '#shared/errors'
import { type Collaborators, type Data, defineHandlers, type Step } from '../interfaces'
import { entryData, entryStep } from './entry-data'
import { refreshList } from './refresh-list'

interface EntryIdentifiers {
  listId: number
  uuid: string
}
type OfEntry = { identifiers: EntryIdentifiers }

const areFieldsHeld = (data: Data, { listId }: { listId: number }) => Object.keys(data.get('LIST_ELEMENTS', { listId }) ?? {}).length > 0
const isEntryHeld = (data: Data, { identifiers }: OfEntry) => areFieldsHeld(data, identifiers) && Boolean(data.get('LIST_ENTRY', identifiers))

/** The place of an entry in addresses. */
const at = ({ listId, uuid }: EntryIdentifiers) => ({ listAllId: listId, entryAllId: uuid })

const takeEntries = (step: Step, entries: readonly ListEntry[]) => {
  for (const entry of entries) step.set('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry)
}

export default defineHandlers((collaborators: Collaborators) => {
  /** What most changes of one entry answer with. */
  const updatedEntry = {
    isOptimisticUpdatePossible: isEntryHeld,
    optimisticServerResponse: (data: Data, { identifiers }: OfEntry): UpdatedEntry => ({
      entry: data.get('LIST_ENTRY', identifiers) as ListEntry,
      entries: [],
    }),
    merge(step: Step, { entry, entries }: UpdatedEntry, action: OfEntry): void {
      takeEntries(step, [entry, ...(entries ?? [])])
      if (!entries) refreshList(collaborators, action)
    },
  }

  return {
    CREATE_LIST_ENTRY: {
      isOptimisticUpdatePossible: () => true,
      optimistic(step, { identifiers, payload, timestamp }) {
        // Its answer may have been lost, and the entry come with all others.
        const isThere = Boolean(step.get('LIST_ENTRY', identifiers))
        if (!isThere && areFieldsHeld(step, identifiers)) createEntry(entryStep(step, { timestamp }), { ...identifiers, values: payload })
      },
      optimisticServerResponse: (data, { identifiers, payload }) =>
        data.get('LIST_ENTRY', identifiers) ?? ({ sortOrder: 0, ...payload, ...identifiers } as ListEntry),
      getUndoAction: (_, { identifiers: { listId, uuid } }) => ({
        action: 'DEPRECATE_LIST_ENTRIES',
        identifiers: { listId },
        payload: { listEntryUuids: [uuid] },
      }),
      async save({ data, ask, identifiers, payload }) {
        const listAllId = identifiers.listId
        const elements = areFieldsHeld(data, identifiers)
          ? Object.values(data.get('LIST_ELEMENTS', identifiers) ?? {})
          : await ask('GET lists/:listAllId/elements', { listAllId })
        const sent = reduceListEntryCreateOptionsToDatabaseRelevantData({ ...payload, ...identifiers }, elements)
        return ask('POST lists/:listAllId/entries', sent, { listAllId }).catch(error => {
          if (TavrikError.from(error).key !== 'RESOURCE_ALREADY_EXISTS') throw error
          return ask('GET lists/:listAllId/entries/:entryAllId', at(identifiers))
        })
      },
    },
    UPDATE_LIST_ENTRY: {
      ...updatedEntry,
      optimistic: (step, { identifiers, payload, timestamp }) => void updateEntry(entryStep(step, { timestamp }), { ...identifiers, values: payload }),
      getUndoAction: (data, { identifiers, payload }) => undoOfUpdateEntry(entryData(data), { ...identifiers, values: payload }),
      save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/entries/:entryAllId', payload, at(identifiers)),
    },
    DEPRECATE_LIST_ENTRY: {
      ...updatedEntry,
      optimistic: (step, { identifiers: { listId, uuid }, payload: { deprecated_at, removeEntriesFromReferences }, timestamp }) =>
        archiveEntries(entryStep(step, { timestamp }), { listId, listEntryUuids: [uuid], deprecatedAt: deprecated_at, removeEntriesFromReferences }),
      getUndoAction: (data, { identifiers: { listId, uuid } }) => undoOfArchiveEntries(entryData(data), { listId, listEntryUuids: [uuid] }),
      save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', payload, at(identifiers)),
    },
    RESTORE_LIST_ENTRY: {
      ...updatedEntry,
      optimistic: (step, { identifiers: { listId, uuid }, timestamp }) => restoreEntries(entryStep(step, { timestamp }), { listId, listEntryUuids: [uuid] }),
      getUndoAction: (data, { identifiers: { listId, uuid } }) => undoOfRestoreEntries(entryData(data), { listId, listEntryUuids: [uuid] }),
      save: ({ ask, identifiers }) => ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', at(identifiers)),
    },
    REORDER_LIST_ENTRY: {
      ...updatedEntry,
      optimistic: (step, { identifiers, payload, timestamp }) => void reorderEntry(entryStep(step, { timestamp }), { ...identifiers, ...payload }),
      getUndoAction: (data, { identifiers, payload }) => undoOfReorderEntry(entryData(data), { ...identifiers, ...payload }),
      save: ({ ask, identifiers, payload }) => ask('PUT lists/:listAllId/entries/:entryAllId/sort', payload, at(identifiers)),
    },
  }
})
