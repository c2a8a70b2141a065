/**
 * New entries, one by one or many at once. What becomes of them is written once, for store and server, in
 * `SharedUtils/entries`.
 */
import type { ListEntry, NewEntry } from '#contract/entries'
import {
  createEntries,
  createEntry,
  createSubentries,
  createSubentry,
  type SubentryWrapper,
} from '#shared/entries/create'
import { findEntries, uuidsOf } from '#shared/entries/rules'
import { type Data, type DataStep, defineHandlers } from '../interfaces'
import { entryData, entryStep } from './entry-data'
import {
  areFieldsHeld,
  createOrGet,
  type EntryIdentifiers,
  isEntryHeld,
  makeReduce,
  takeEntries,
  undoOfNewEntries,
  withoutDeletedFields,
} from './entry-rules'
import { makeEntryTexts } from './entry-texts'
import { emitArchivedEvent, lostValues } from './lost-values'

function create(step: DataStep, identifiers: EntryIdentifiers, timestamp: string, values: NewEntry): void {
  // Its answer may have been lost, and the entry have come with all others since.
  const isThere = Boolean(step.get('LIST_ENTRY', identifiers))
  // The fields are needed to work out an entry. Where they are not held the step stays as it is,
  // and `shownEntry` makes the answer from the payload alone.
  if (!isThere && areFieldsHeld(step, identifiers))
    createEntry(entryStep(step, { timestamp }), { ...identifiers, values })
}
/** Forms are filled in by people who hold nothing of the list. */
const shownEntry = (data: Data, identifiers: EntryIdentifiers, values: NewEntry) =>
  data.get('LIST_ENTRY', identifiers) ?? ({ sortOrder: 0, ...values, ...identifiers } as ListEntry)

/**
 * Undo finds new entries by the uuids that the payload gave them, so it needs no answer from the
 * server.
 */
const newUuids = (entries: readonly unknown[]) => uuidsOf(entries as { uuid: string }[])
/** In an address the first place is the text "null". */
const anchorOf = ({ beforeAnchorUuid }: { beforeAnchorUuid?: string | null | undefined }) =>
  beforeAnchorUuid === undefined ? {} : { beforeAnchorUuid: String(beforeAnchorUuid) }

/**
 * An action runs twice: `optimistic` changes the held data at once, `save` sends the request, and
 * `merge`, where there is one, takes in the answer. Before sending, entries pass through `reduce`,
 * which is made anew for each save from the data and the list.
 */
export default defineHandlers(collaborators => {
  const tellOfLostValues = lostValues(collaborators)
  const texts = makeEntryTexts(collaborators)
  return {
    CREATE_LIST_ENTRY: {
      // Possible even where the fields are not held, since `shownEntry` still has an answer. The
      // bulk action has no answer of that kind and asks for the fields first.
      isOptimisticUpdatePossible: () => true,
      optimistic: (step, { identifiers, payload, timestamp }) => create(step, identifiers, timestamp, payload),
      // A held entry comes first. Otherwise the identifiers are spread last, so that the payload
      // can not change them: `{ title_text: 'New' }` for "cc" in list 1 gives sortOrder 0, that
      // title, listId 1 and uuid "cc".
      optimisticServerResponse: (data, { identifiers, payload }) => shownEntry(data, identifiers, payload),
      getUndoAction: (data, { identifiers: { listId, uuid } }) => undoOfNewEntries(data, collaborators, listId, [uuid]),
      async save({ data, ask, identifiers, payload, about }) {
        const { listId } = identifiers
        const reduce = await makeReduce(ask, data, listId)
        // The request is handed on as a function inside a function, so nothing is sent before
        // `createOrGet` and then `withoutDeletedFields` call for it, the latter with the values
        // that are to go out.
        const entry = await createOrGet(ask, identifiers, () =>
          withoutDeletedFields(ask, listId, reduce({ ...payload, ...identifiers }), values =>
            ask('POST lists/:listAllId/entries', values, { listAllId: listId }),
          ),
        )
        // Has to follow the answer, as it gets what was asked for and the entry that the server
        // made of it.
        await tellOfLostValues(ask, { about, payload }, entry)
        return entry
      },
      getErrorMessage: (data, { identifiers, payload }, error) =>
        texts.creating(data, identifiers.listId, error, payload),
    },
    SUBMIT_LIST_ENTRY_FORM: {
      isOptimisticUpdatePossible: () => true,
      // The values lie one level deeper than in `CREATE_LIST_ENTRY`, beside the view of the form.
      // This action also offers no undo.
      optimistic: (step, { identifiers, payload, timestamp }) =>
        create(step, identifiers, timestamp, payload.entry as NewEntry),
      optimisticServerResponse: (data, { identifiers, payload }) =>
        shownEntry(data, identifiers, payload.entry as NewEntry),
      async save({ data, ask, identifiers, payload: { entry, formViewId } }) {
        const { listId } = identifiers
        const reduce = await makeReduce(ask, data, listId)
        const address = { listAllId: listId, viewAllId: formViewId }
        // The view goes into the address and the entry alone into the body. The identifiers come
        // last here too, so the entry is sent under the uuid that `createOrGet` is given.
        return createOrGet(ask, identifiers, () =>
          ask('POST lists/:listAllId/forms/:viewAllId/entries', reduce({ ...entry, ...identifiers }), address),
        )
      },
      getErrorMessage: (data, { identifiers, payload }, error) =>
        texts.creating(data, identifiers.listId, error, payload.entry as NewEntry),
    },
    CREATE_LIST_ENTRIES_BULK: {
      // Without the fields no row is shown until `merge` takes in the answer.
      isOptimisticUpdatePossible: (data, { identifiers }) => areFieldsHeld(data, identifiers),
      optimistic: (step, { identifiers: { listId }, payload, timestamp }) =>
        void createEntries(entryStep(step, { timestamp }), { listId, entries: payload.entries as NewEntry[] }),
      getUndoAction: (data, { identifiers: { listId }, payload }) =>
        undoOfNewEntries(data, collaborators, listId, newUuids(payload.entries)),
      async save({ data, ask, identifiers: { listId }, payload }) {
        const reduce = await makeReduce(ask, data, listId)
        // `map` also hands the index and the array to `reduce`, so a second parameter added there
        // would be filled here.
        return ask('POST lists/:listAllId/entries-bulk', (payload.entries as NewEntry[]).map(reduce), {
          listAllId: listId,
        })
      },
      merge: takeEntries,
      getErrorMessage(data, { identifiers, payload }, error) {
        const entries = payload.entries as NewEntry[]
        // All are refused for the sake of one.
        const refused = entries.find(({ uuid }) => uuid && uuid === error.details?.[0]?.entry)
        // A row without a uuid must not match an error without details, as undefined equals
        // undefined; hence the check of `uuid` above. An error that names no row of this payload
        // leads to the first one.
        return texts.creating(data, identifiers.listId, error, refused ?? entries[0])
      },
    },
    CREATE_SUBENTRY: {
      isOptimisticUpdatePossible: isEntryHeld,
      // `void` drops what the shared function gives back, as a step is changed in place.
      optimistic: (step, { identifiers, payload, timestamp }) =>
        void createSubentry(entryStep(step, { timestamp }), {
          ...identifiers,
          ...payload,
          subentry: payload.subentry as NewEntry,
        }),
      optimisticServerResponse(data, { identifiers: { listId, uuid }, payload }) {
        // Relies on the entries coming back in the order of the uuids: the parent first, then the
        // subentry that `optimistic` has just made. If either is not there, the answer is null.
        const [parentEntry, subentry] = findEntries(entryData(data), listId, [
          uuid,
          (payload.subentry as ListEntry).uuid,
        ])
        return parentEntry && subentry ? { parentEntry, subentry } : null
      },
      getUndoAction: (data, { identifiers: { listId }, payload }) =>
        undoOfNewEntries(data, collaborators, listId, newUuids([payload.subentry])),
      async save({ data, ask, identifiers: { listId, uuid }, payload, about }) {
        const reduce = await makeReduce(ask, data, listId)
        // An anchor that is undefined adds no key to the address, null goes as "null", and "cc"
        // stays "cc".
        const address = {
          listAllId: listId,
          parentEntryAllId: uuid,
          elementAllId: payload.listElementUuid,
          ...anchorOf(payload),
        }
        const answer = await ask(
          'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries',
          reduce(payload.subentry as NewEntry),
          address,
        )
        // Uses the parent as the server answered it, not as it is held here. A subentry without a
        // title counts as an empty one.
        emitArchivedEvent(collaborators, about, answer.parentEntry, [answer.subentry.displayString ?? ''])
        return answer
      },
      // The parent is part of the answer and is taken in together with its child.
      merge: (step, { parentEntry, subentry }) => takeEntries(step, [parentEntry, subentry]),
      getErrorMessage: (data, { identifiers, payload }, error) =>
        texts.creating(data, identifiers.listId, error, payload.subentry as NewEntry),
    },
    CREATE_SUBENTRIES_BULK: {
      isOptimisticUpdatePossible: isEntryHeld,
      optimistic: (step, { identifiers, payload, timestamp }) =>
        void createSubentries(entryStep(step, { timestamp }), {
          ...identifiers,
          ...payload,
          subentryWrappers: payload.subentryWrappers as SubentryWrapper[],
        }),
      optimisticServerResponse(data, { identifiers: { listId, uuid }, payload }) {
        const created = newUuids((payload.subentryWrappers as SubentryWrapper[]).map(({ entry }) => entry))
        // The parent stands first and the rest are its children. Only a missing parent makes the
        // answer null; the children are not checked.
        const [parentEntry, ...subentries] = findEntries(entryData(data), listId, [uuid, ...created])
        return parentEntry ? { parentEntry, subentries } : null
      },
      getUndoAction: (data, { identifiers: { listId }, payload }) =>
        undoOfNewEntries(
          data,
          collaborators,
          listId,
          newUuids((payload.subentryWrappers as SubentryWrapper[]).map(({ entry }) => entry)),
        ),
      async save({ data, ask, identifiers: { listId, uuid }, payload, about }) {
        const reduce = await makeReduce(ask, data, listId)
        const address = {
          listAllId: listId,
          parentEntryAllId: uuid,
          elementAllId: payload.listElementUuid,
          ...anchorOf(payload),
        }
        // Each wrapper is copied and keeps its other keys, so the payload in the queue stays
        // unchanged while its entry is reduced.
        const sent = (payload.subentryWrappers as SubentryWrapper[]).map(wrapper => ({
          ...wrapper,
          entry: reduce(wrapper.entry as NewEntry),
        }))
        const answer = await ask(
          'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk',
          sent,
          address,
        )
        const titles = answer.subentries.map(({ displayString }) => displayString ?? '')
        emitArchivedEvent(collaborators, about, answer.parentEntry, titles)
        return answer
      },
      merge: (step, { parentEntry, subentries }) => takeEntries(step, [parentEntry, ...subentries]),
      // Names the first wrapper whichever was refused, as `error.details` is not looked at here;
      // an empty list gives undefined.
      getErrorMessage: (data, { identifiers, payload }, error) =>
        texts.creating(
          data,
          identifiers.listId,
          error,
          (payload.subentryWrappers as SubentryWrapper[])[0]?.entry as NewEntry,
        ),
    },
  }
})
