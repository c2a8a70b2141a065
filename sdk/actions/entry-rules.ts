/** What the handlers of all changes to entries have in common. */
import { omitBy } from 'es-toolkit'
import type { ActionObject } from '#contract/define'
import type { ListEntry, NewEntry, UpdatedEntry } from '#contract/entries'
import { reduceListEntryCreateOptionsToDatabaseRelevantData } from '#shared/entries/sent-values'
import { TavrikError } from '#shared/errors/errors'
import type { Ask, Collaborators, Data, DataStep } from '../interfaces'
import { findKnownUntil } from './known-until'
import { refreshList } from './refresh'

export interface EntryIdentifiers {
  listId: number
  uuid: string
}
interface OfEntry {
  identifiers: EntryIdentifiers
}

export const areFieldsHeld = (data: Data, { listId }: { listId: number }): boolean =>
  Object.keys(data.get('LIST_ELEMENTS', { listId }) ?? {}).length > 0
export const isEntryHeld = (data: Data, { identifiers }: OfEntry): boolean =>
  areFieldsHeld(data, identifiers) && Boolean(data.get('LIST_ENTRY', identifiers))
export const isListKept = (data: Data, { listId }: { listId: number }): boolean =>
  Boolean(data.get('LIST_SYNCHRONIZATION', { listId })?.wasSynchronizedAtLeastOnce)

/**
 * Takes back entries that somebody has made. What others have worked on since then stays. Nothing goes on referring to the
 * rest, or formulas would count it.
 */
export const undoOfNewEntries = (
  data: Data,
  collaborators: Pick<Collaborators, 'tavrikFetch'>,
  listId: number,
  listEntryUuids: string[],
): ActionObject<'DEPRECATE_LIST_ENTRIES'> => ({
  action: 'DEPRECATE_LIST_ENTRIES',
  identifiers: { listId },
  payload: {
    listEntryUuids,
    removeEntriesFromReferences: true,
    base: { undoes: 'step', until: findKnownUntil(data, collaborators, listId) },
  },
})

/** The place of an entry in addresses. */
export const at = ({ listId, uuid }: EntryIdentifiers) => ({ listAllId: listId, entryAllId: uuid })

export function takeEntries(step: DataStep, entries: readonly ListEntry[]): void {
  for (const entry of entries) step.set('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry)
}

/** For changes that answer with the entry and with those that changed with it. */
export const updatingOne = (collaborators: Collaborators) => ({
  isOptimisticUpdatePossible: isEntryHeld,
  optimisticServerResponse: (data: Data, { identifiers }: OfEntry): UpdatedEntry => ({
    entry: data.get('LIST_ENTRY', identifiers) as ListEntry,
    entries: [],
  }),
  merge(step: DataStep, { entry, entries }: UpdatedEntry, action: OfEntry): void {
    takeEntries(step, [entry, ...(entries ?? [])])
    // Too many to name.
    if (!entries) refreshList(collaborators, action)
  },
})

/**
 * Leaves out what the server works out itself. Without the list's fields nothing of an entry would be left, so they are
 * asked for first.
 */
export async function makeReduce(ask: Ask, data: Data, listId: number): Promise<(entry: NewEntry) => NewEntry> {
  const elements = areFieldsHeld(data, { listId })
    ? Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
    : await ask('GET lists/:listAllId/elements', { listAllId: listId })
  return entry => reduceListEntryCreateOptionsToDatabaseRelevantData(entry, elements)
}

/**
 * Of a field that was archived the server leaves values out. Those of one that was deleted for good it refuses, and all that
 * came with them: that is saved without them.
 */
export async function withoutDeletedFields<Values extends object, Answer>(
  ask: Ask,
  listId: number,
  values: Values,
  send: (values: Values) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await send(values)
  } catch (error) {
    if (TavrikError.from(error).key !== 'API_VALIDATION_FAILED') throw error
    const elements = await ask('GET lists/:listAllId/elements', { listAllId: listId })
    const isGone = (name: string) => /^[\da-f-]{36}_/.test(name) && !elements.some(({ uuid }) => name.startsWith(uuid))
    if (!Object.keys(values).some(isGone)) throw error
    return send(omitBy(values, (_, name) => isGone(name)) as Values)
  }
}

/** An entry that the server has already was made by this very action. */
export async function createOrGet(
  ask: Ask,
  identifiers: EntryIdentifiers,
  create: () => Promise<ListEntry>,
): Promise<ListEntry> {
  try {
    return await create()
  } catch (error) {
    if (TavrikError.from(error).key !== 'RESOURCE_ALREADY_EXISTS') throw error
    return ask('GET lists/:listAllId/entries/:entryAllId', at(identifiers))
  }
}
