/**
 * Changes of single entries. What they make of the data is written once, for store and server, in
 * `SharedUtils/entries`.
 */
import { baseOf, withoutBase } from '#contract/base'
import type { EntryValues, ListEntry } from '#contract/entries'
import { hasAllId } from '#contract/lists'
import { textTypes } from '#shared/constants/data-model/fields'
import {
  archiveEntries,
  deleteEntries,
  restoreEntries,
  undoOfArchiveEntries,
  undoOfRestoreEntries,
} from '#shared/entries/archive'
import { convertChecklistToSubentries, undoOfUpdateChecklists, updateChecklists } from '#shared/entries/checklists'
import { moveInTree, undoOfOwnMove, withPlaceOfAnchor } from '#shared/entries/move-in-tree'
import { behind, reorderEntry, undosOfReorderEntry } from '#shared/entries/reorder'
import { findEntries } from '#shared/entries/rules'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { undosOfUpdateEntry } from '#shared/entries/undo-update'
import { canKeepOthers, canReplaceOthers, updateEntry } from '#shared/entries/update'
import { type AppliedAction, type Data, defineHandlers } from '../interfaces'
import { entryData, entryStep } from './entry-data'
import {
  areFieldsHeld,
  at,
  type EntryIdentifiers,
  isEntryHeld,
  isListKept,
  takeEntries,
  updatingOne,
  withoutDeletedFields,
} from './entry-rules'
import { makeEntryTexts } from './entry-texts'
import { findKnownUntil } from './known-until'
import { lostValues } from './lost-values'
import { freeWaiting } from './waiting'
import { withWholeDates } from './whole-dates'

/** An entry here and one in another list that it refers to change together: without that list nothing can be shown. */
const areReferredListsHeld = (
  data: Data,
  { identifiers: { listId }, payload }: AppliedAction<'UPDATE_LIST_ENTRY'>,
): boolean =>
  Object.keys(payload).every(name => {
    // A payload key starts with the uuid of its field, up to the first underscore:
    // `abc_categories` looks up the field `abc`. Only a field that has a `childList` refers to
    // another list.
    const childList = data.get('LIST_ELEMENT', { listId, uuid: name.slice(0, name.indexOf('_')) })?.elementData
      ?.childList
    // A key whose field is not held here, or whose field has no `childList`, does not stand in the
    // way. One key that points to a list not kept here is enough to make the whole change wait for
    // the server.
    return !childList || isListKept(data, { listId: childList.id })
  })

/**
 * Whatever editor saves: where a value has room for several people, what they write there until it arrives stays. Where it
 * has none, whoever saves hears what they replace. What stood here when somebody saved, they have seen.
 */
function withBase(data: Data, { identifiers, payload: given }: AppliedAction<'UPDATE_LIST_ENTRY'>): typeof given {
  // The base is taken off before the keys are looked at, otherwise `base` itself would be treated
  // like the name of a field further down.
  const base = baseOf<EntryValues>(given)
  const payload = withoutBase(given)
  // Without the entry nobody can say what the writer saw, so the payload goes on exactly as given,
  // with whatever base it already carried.
  const entry = data.get('LIST_ENTRY', identifiers)
  const elements = Object.values(data.get('LIST_ELEMENTS', { listId: identifiers.listId }) ?? {})
  if (!entry) return given
  /** Words can't be joined with what they were before somebody gave them another format. */
  const isConverted = (name: string) => {
    // The format of a text sits beside it under the same name with `Type` added: `abc_text` has
    // its format in `abc_textType`.
    const typeName = `${name}Type` as `${string}_textType`
    // An entry need not hold a format of its own. The field's setting counts then, and plain text
    // where the field has none either.
    const preset = elements.find(({ uuid }) => name.startsWith(uuid))?.businessData?.textType ?? textTypes.PLAIN
    // All three must hold: the payload brings a format, there is a text here already, and the two
    // formats differ. Setting plain text on an entry without a format, in a field without a
    // setting, therefore converts nothing.
    return payload[typeName] && entry[name as keyof EntryValues] && payload[typeName] !== (entry[typeName] ?? preset)
  }
  // Two kinds of fields get their earlier value recorded: those that can be joined with what
  // others write, unless the text changes its format, and those where one value replaces another.
  // An undo skips the second kind, so for these it carries only what its own base already says.
  const names = Object.keys(payload).filter(
    name => (canKeepOthers(elements, name) && !isConverted(name)) || (!base.undoes && canReplaceOthers(elements, name)),
  ) as (keyof EntryValues)[]
  // A field that was empty is recorded as null and not left out. That way "there was nothing"
  // stays distinct from "nothing is known about this field".
  const held = Object.fromEntries(names.map(name => [name, entry[name] ?? null]))
  // Values that the caller put into the base win over those held here. If the entry now holds `B`
  // but the editor was opened on `A` and said so, `A` is what goes out.
  const values = { ...held, ...base.values }
  // The rest of the base, such as `undoes`, survives because it is spread before the joined
  // values. With nothing to record, the payload stays as it came and gets no empty base.
  return Object.keys(values).length ? { ...payload, base: { ...base, values } } : given
}

/** Whoever moves an entry to another column has seen in which one it was. */
function withColumnsSeen(
  data: Data,
  identifiers: AppliedAction<'REORDER_LIST_ENTRY'>['identifiers'],
  payload: AppliedAction<'REORDER_LIST_ENTRY'>['payload'],
): typeof payload {
  // Read before the move is shown, the entry still holds the categories of the column it comes
  // from.
  const entry = data.get('LIST_ENTRY', identifiers)
  const elements = Object.values(data.get('LIST_ELEMENTS', { listId: identifiers.listId }) ?? {})
  // A board can have a field on each axis, so this yields up to two fields. If both axes name the
  // same one, it is found once.
  const columns = elements.filter(({ id }) => id === payload.elementIdX || id === payload.elementIdY)
  // An undo keeps the base it was made with. A move that names no known field changes no column,
  // so there is nothing to record.
  if (!entry || !columns.length || baseOf(payload).undoes) return payload
  // Only fields where one category replaces another count. Where a field has room for several,
  // nothing gets lost by the move.
  const names = columns.map(({ uuid }) => `${uuid}_categories` as const).filter(name => canReplaceOthers(columns, name))
  // Unlike in `withBase`, a base that the payload brought along is replaced as a whole. A card
  // that had no category yet is recorded with null.
  return { ...payload, base: { values: Object.fromEntries(names.map(name => [name, entry[name] ?? null])) } }
}

/**
 * The helpers are made once for these collaborators and shared by the handlers below. Where
 * `updating` is spread, it comes first, so that a member the handler writes itself takes
 * precedence over the shared one.
 */
export default defineHandlers(collaborators => {
  const tellOfLostValues = lostValues(collaborators)
  const updating = updatingOne(collaborators)
  const texts = makeEntryTexts(collaborators)

  /**
   * Where another store took over, pages show entries that it does not have. Without them a change says nothing of what
   * its writer has seen, and can't be taken back.
   */
  async function loadEntry({ identifiers }: { identifiers: EntryIdentifiers }): Promise<void> {
    // The data is read once, before anything is awaited. Both decisions on what to fetch rest on
    // this same state.
    const { optimisticState, tavrikFetch, merge } = collaborators
    const data = optimisticState.getData()
    if (isEntryHeld(data, { identifiers })) return
    const { listId } = identifiers
    // Both requests run side by side, and the one for the fields is left out if they are held. If
    // either fails, the error leaves this function before anything is merged, so no half of the
    // pair gets into the store.
    const [listElements, entry] = await Promise.all([
      areFieldsHeld(data, identifiers)
        ? undefined
        : tavrikFetch('GET lists/:listAllId/elements', { listAllId: listId }),
      tavrikFetch('GET lists/:listAllId/entries/:entryAllId', at(identifiers)),
    ])
    // The fields go in before the entry and are awaited, so that the entry does not arrive in a
    // list whose fields are still lacking.
    if (listElements) await merge.onListElementsArrived({ listId, listElements })
    await merge.onListEntriesArrived({ listId, listEntries: [entry] })
  }
  return {
    UPDATE_LIST_ENTRY: {
      ...updating,
      loadMissing: loadEntry,
      // Dates are completed first, and the base is worked out from the result. The other way
      // round, the recorded values would belong to a payload that differs from the one sent.
      narrow: (data, action) => withBase(data, { ...action, payload: withWholeDates(data, action) }),
      // Holding the entry is not enough: if one of the changed fields refers to a list that is not
      // kept here, the change is not shown ahead of the answer.
      isOptimisticUpdatePossible: (data, action) => isEntryHeld(data, action) && areReferredListsHeld(data, action),
      // The change is handed to `freeWaiting` as a callback and not made directly, so that both
      // work on the same step. Moving an entry below follows the same pattern.
      optimistic(step, { identifiers, payload, timestamp }) {
        const entries = entryStep(step, { timestamp })
        freeWaiting(entries, identifiers, () => void updateEntry(entries, { ...identifiers, values: payload }))
      },
      // `entryData` offers no `put` or `remove`, so working out the undo can read the entries but
      // can't change them.
      getUndoAction: (data, { identifiers, payload }) =>
        undosOfUpdateEntry(entryData(data), { ...identifiers, values: payload }),
      // The request sits in a callback that takes its values as an argument. What is sent is
      // therefore what `withoutDeletedFields` passes in, which need not be the whole payload.
      async save({ ask, noteReplaced, identifiers, payload, about }) {
        const answer = await withoutDeletedFields(ask, identifiers.listId, payload, values =>
          ask('PUT lists/:listAllId/entries/:entryAllId', values, at(identifiers)),
        )
        // This compares against the payload as the user made it, not against the values that were
        // finally sent. It is awaited, so an error here also keeps `noteReplaced` from running.
        await tellOfLostValues(ask, { about, payload }, answer.entry)
        // The fields of the entry and what the answer says beside it are put on one level. Where
        // both have a key, the answer's own wins. The caller still gets the answer in its original
        // shape.
        noteReplaced([{ ...answer.entry, ...answer }])
        return answer
      },
      getErrorMessage: texts.updating,
    },
    UPDATE_CHECKLISTS_OF_LIST_ENTRY: {
      isOptimisticUpdatePossible: isEntryHeld,
      optimistic: (step, { identifiers, payload, timestamp }) =>
        void updateChecklists(entryStep(step, { timestamp }), { ...identifiers, change: payload }),
      getUndoAction: (data, { identifiers, payload }) =>
        undoOfUpdateChecklists(entryData(data), { ...identifiers, change: payload }),
      save: ({ ask, identifiers, payload }) =>
        ask('PUT lists/:listAllId/entries/:entryAllId/checklists', payload, at(identifiers)),
      // `texts.updating` expects values of fields, and a change of checklists has none. It gets an
      // empty payload, so the message can't depend on a single field.
      getErrorMessage: (data, { identifiers }) => texts.updating(data, { identifiers, payload: {} }),
    },
    CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: {
      isOptimisticUpdatePossible: isEntryHeld,
      optimistic: (step, { identifiers, payload, timestamp }) =>
        void convertChecklistToSubentries(entryStep(step, { timestamp }), { ...identifiers, ...payload }),
      // The field may be named by its uuid here, though the address calls it `elementAllId`.
      // Everything the request needs is in the address, so it has no body.
      async save({ ask, identifiers, payload: { checklistUuid, listElementUuid } }) {
        const address = { ...at(identifiers), checklistUuid, elementAllId: listElementUuid }
        const answer = await ask(
          'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId',
          address,
        )
        return answer.listEntry
      },
      getErrorMessage: (data, { identifiers }) => texts.updating(data, { identifiers, payload: {} }),
    },
    DEPRECATE_LIST_ENTRY: {
      ...updating,
      // The rules work on several entries at once, so a single one is passed as a list of one. The
      // time of archiving comes from the payload, while `timestamp` serves as the step's `now`.
      optimistic: (
        step,
        { identifiers: { listId, uuid }, payload: { deprecated_at, removeEntriesFromReferences }, timestamp },
      ) =>
        archiveEntries(entryStep(step, { timestamp }), {
          listId,
          listEntryUuids: [uuid],
          deprecatedAt: deprecated_at,
          removeEntriesFromReferences,
        }),
      // Whether references were removed has to be passed on: archiving then touched other entries
      // too, and the undo must know about them.
      getUndoAction: (data, { identifiers: { listId, uuid }, payload: { removeEntriesFromReferences } }) =>
        undoOfArchiveEntries(entryData(data), { listId, listEntryUuids: [uuid], removeEntriesFromReferences }),
      save: ({ ask, identifiers, payload }) =>
        ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', payload, at(identifiers)),
      getErrorMessage: texts.named('DEPRECATE_ENTRY_FAILED'),
    },
    RESTORE_LIST_ENTRY: {
      ...updating,
      optimistic: (step, { identifiers: { listId, uuid }, timestamp }) =>
        restoreEntries(entryStep(step, { timestamp }), { listId, listEntryUuids: [uuid] }),
      getUndoAction: (data, { identifiers: { listId, uuid } }) =>
        undoOfRestoreEntries(
          entryData(data),
          { listId, listEntryUuids: [uuid] },
          findKnownUntil(data, collaborators, listId),
        ),
      // An archived entry has its own address, `deprecated-entries`. Deleting uses it as well, so
      // both requests are about entries that were archived before.
      save: ({ ask, identifiers }) =>
        ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', at(identifiers)),
      getErrorMessage: texts.named('RESTORE_ENTRY_FAILED'),
    },
    DELETE_LIST_ENTRY: {
      isOptimisticUpdatePossible: isEntryHeld,
      optimistic: (step, { identifiers: { listId, uuid }, timestamp }) =>
        void deleteEntries(entryStep(step, { timestamp }), { listId, listEntryUuids: [uuid] }),
      // There is no entry left to answer with. The identifiers stand in, and `merge` does not look
      // at the answer anyway.
      optimisticServerResponse: (_, { identifiers }) => identifiers,
      save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', at(identifiers)),
      // The entry is taken out by the identifiers of the action alone, so it makes no difference
      // what the server sends back.
      merge: (step, _, { identifiers }) => step.set('LIST_ENTRY', identifiers, null),
      getErrorMessage: texts.named('DELETE_ENTRY_FAILED'),
    },
    REORDER_LIST_ENTRY: {
      ...updating,
      // Both additions need the state before the move: the columns the entry was in, and the place
      // of the entry it is put next to.
      narrow(data, { identifiers, payload: given }) {
        const { listId } = identifiers
        const payload = withColumnsSeen(data, identifiers, given)
        const { beforeAnchorUuid: uuid } = payload
        const anchor = uuid ? data.get('LIST_ENTRY', { listId, uuid }) : undefined
        // What `behind` says about the anchor overrides keys of the same name in the payload. If
        // no anchor is given or it is not held here, the payload goes on with the anchor's uuid
        // alone.
        return anchor ? { ...payload, ...behind(anchor) } : payload
      },
      optimistic(step, { identifiers, payload, timestamp }) {
        const entries = entryStep(step, { timestamp })
        freeWaiting(entries, identifiers, () => void reorderEntry(entries, { ...identifiers, ...payload }))
      },
      getUndoAction: (data, { identifiers, payload }) =>
        undosOfReorderEntry(entryData(data), { ...identifiers, ...payload }),
      // As with updating, entry and answer are put on one level for `noteReplaced`, and the answer
      // itself is returned untouched.
      async save({ ask, noteReplaced, identifiers, payload }) {
        const answer = await ask('PUT lists/:listAllId/entries/:entryAllId/sort', payload, at(identifiers))
        noteReplaced([{ ...answer.entry, ...answer }])
        return answer
      },
      getErrorMessage: texts.named('REORDER_ENTRIES_FAILED'),
    },
    UPDATE_PATH_OF_LIST_ENTRY: {
      // The place is fixed when the action is narrowed, so the optimistic change, the undo and the
      // request all receive the same payload.
      narrow: (data, { identifiers: { listId }, payload }) => withPlaceOfAnchor(entryData(data), listId, payload),
      isOptimisticUpdatePossible: isEntryHeld,
      optimistic: (step, { identifiers, payload, timestamp }) =>
        void moveInTree(entryStep(step, { timestamp }), { ...identifiers, ...payload }),
      /** The entry, and its parent where it has one. */
      optimisticServerResponse(data, { identifiers: { listId, uuid }, payload }) {
        // The field may be named by any id that `hasAllId` accepts, so the fields are searched and
        // not looked up by one key.
        const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(element =>
          hasAllId(element, payload.elementAllId),
        )
        // The cast relies on `isEntryHeld` above: without the entry no optimistic answer is asked
        // for.
        const entry = data.get('LIST_ENTRY', { listId, uuid }) as ListEntry
        // The path of parents ends with the nearest one. For `[a, b]` only `b` is looked up; for
        // an entry at the top the path is empty, and the answer holds the entry alone.
        const parents = (element && entry[subentryKeysOf(element).parents]) ?? []
        return { entries: [entry, ...findEntries(entryData(data), listId, parents.slice(-1))] }
      },
      getUndoAction: (data, { identifiers, payload }) => undoOfOwnMove(entryData(data), { ...identifiers, ...payload }),
      // The request is the same in both cases; only the way of asking depends on whether the list
      // is kept here.
      save: ({ data, ask, askQuietly, identifiers, payload }) =>
        (isListKept(data, identifiers) ? askQuietly : ask)(
          'PUT lists/:listAllId/entries/:entryAllId/path',
          payload,
          at(identifiers),
        ),
      // The optimistic answer has the same shape as the server's, an object with `entries`, so one
      // merge serves both.
      merge: (step, { entries }) => takeEntries(step, entries),
      isReplacedByLater: 'wholly',
      getErrorMessage: texts.named('REORDER_ENTRIES_FAILED'),
    },
  }
})
