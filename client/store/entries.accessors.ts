/*
 * Builds the accessor area for one entry of a list and for its entries together. A function given
 * as third argument to makeActionBuilder prepares the payload, here mostly to add times on this
 * device before the action is passed on. Loading, following and changing share the identifiers
 * fixed by the outer call. Both single and collective subscriptions listen to `LIST_ENTRIES` of
 * the list and differ in what their transform lets through.
 */
import type { IdentifiersFor } from '#contract/define'
import type { ListEntry, NewEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import { type Blocks, type RecordChanges, unconcerned } from './building-blocks'
import { findRecord } from './find-record'

/**
 * ISO text in UTC, such as `2024-05-01T08:00:00.000Z`, so times compare correctly as plain
 * strings.
 */
const now = () => new Date().toISOString()
/** When the person made it, unless it says so itself. */
const withTimes = <T extends object>(entry: T): T => ({ created_at: now(), updated_at: now(), ...entry })

const makeEntryAccessors = ({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder, makeBroadcast }: Blocks) => ({
  // Times go where the payload keeps its entry: at the top for `create`, in `entry` for `submit`,
  // in `subentry` for `createSubentry`, and in the `entry` of each wrapper for `createSubentries`.
  // `update` adds only `updated_at` and `deprecate` only `deprecated_at`; a given value wins in
  // both. The subscription names just the list, because the event hub compares identifiers as a
  // whole and an additional uuid would match no event of the list.
  entry({ listId, uuid }: IdentifiersFor<'LIST_ENTRY'>) {
    const identifiers = { listId, uuid }
    const load = makeLoader('load', 'LIST_ENTRY', identifiers, 'short')
    return {
      load,
      subscribe: makeSubscribe({
        resource: 'LIST_ENTRIES',
        identifiers: { listId },
        // Where too much has changed to name it, this entry may be among it.
        transform: ({ changes }) => (changes.reloadNeeded ? load() : findRecord<ListEntry>(changes, identifiers)),
      }),
      create: makeActionBuilder(identifiers, 'CREATE_LIST_ENTRY', withTimes),
      submit: makeActionBuilder(identifiers, 'SUBMIT_LIST_ENTRY_FORM', form => ({
        ...form,
        entry: withTimes(form.entry),
      })),
      createSubentry: makeActionBuilder(identifiers, 'CREATE_SUBENTRY', payload => ({
        ...payload,
        subentry: withTimes(payload.subentry),
      })),
      createSubentries: makeActionBuilder(identifiers, 'CREATE_SUBENTRIES_BULK', payload => ({
        ...payload,
        subentryWrappers: (payload.subentryWrappers as { entry: NewEntry }[]).map(wrapper => ({
          ...wrapper,
          entry: withTimes(wrapper.entry),
        })),
      })),
      update: makeActionBuilder(identifiers, 'UPDATE_LIST_ENTRY', values => ({ updated_at: now(), ...values })),
      updatePath: makeActionBuilder(identifiers, 'UPDATE_PATH_OF_LIST_ENTRY'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_ENTRY', payload => ({
        deprecated_at: now(),
        ...payload,
      })),
      restore: makeActionBuilder(identifiers, 'RESTORE_LIST_ENTRY'),
      delete: makeActionBuilder(identifiers, 'DELETE_LIST_ENTRY'),
      reorder: makeActionBuilder(identifiers, 'REORDER_LIST_ENTRY'),
      updateChecklists: makeActionBuilder(identifiers, 'UPDATE_CHECKLISTS_OF_LIST_ENTRY'),
      convertChecklistToSubentries: makeActionBuilder(identifiers, 'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES'),
      ...makeBroadcast({ resource: 'LIST_ENTRY', identifiers }),
    }
  },

  // `subscribe` and `onReloadNeeded` split the same events between them: named changes go to the
  // first, the rest to the second. Whoever keeps entries up to date needs both.
  entries({ listId }: IdentifiersFor<'LIST_ENTRIES'>) {
    const identifiers = { listId }
    return {
      ...makeLoaders('LIST_ENTRIES', identifiers, [
        'load',
        'loadAll',
        'count',
        'loadViaUUID',
        'search',
        'luceneSearch',
        'luceneSearchSubentries',
        'loadEntryUsingAllId',
        'loadAggregationsForTableView',
        'loadAggregationsForKanbanView',
        'loadForListView',
        'loadForKanbanView',
        'applyFilter',
        'tryToMatchFilter',
      ]),
      subscribe: makeSubscribe({
        resource: 'LIST_ENTRIES',
        identifiers,
        // With `reloadNeeded` there are no records to rely on, so this callback is left out and
        // `onReloadNeeded` takes over.
        transform: ({ changes }) => (changes.reloadNeeded ? unconcerned : (changes as RecordChanges<ListEntry>)),
      }),
      /** Too much changed to name it. The callback gets who did it, where that is known. */
      onReloadNeeded: makeSubscribe({
        resource: 'LIST_ENTRIES',
        identifiers,
        transform: ({ changes }) => (changes.reloadNeeded ? (changes as RecordChanges<ListEntry>).user : unconcerned),
      }),
      // Each entry gets its own uuid and times, created inside the loop. Its own fields are spread
      // last and win: `{ uuid: 'a' }` keeps `a` and gains only the times.
      create: (entries: NewEntry[]) =>
        makeActionBuilder(
          identifiers,
          'CREATE_LIST_ENTRIES_BULK',
        )({ entries: entries.map(entry => ({ uuid: createUUID(), ...withTimes(entry) })) }),
      copy: makeActionBuilder(identifiers, 'COPY_LIST_ENTRIES'),
      moveListEntriesToList: makeActionBuilder(identifiers, 'MOVE_LIST_ENTRIES_TO_LIST'),
      bulkAction: makeActionBuilder(identifiers, 'BULK_ACTION_LIST_ENTRIES'),
      adjustDatesForDependencies: makeActionBuilder(identifiers, 'ADJUST_DATES_FOR_DEPENDENCIES'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_LIST_ENTRIES'),
      restore: makeActionBuilder(identifiers, 'RESTORE_LIST_ENTRIES'),
      delete: makeActionBuilder(identifiers, 'DELETE_LIST_ENTRIES'),
      saveVolatileSortOrder: makeActionBuilder(identifiers, 'SAVE_VOLATILE_LIST_SORT_ORDER'),
    }
  },
})
export default makeEntryAccessors

declare module '#client/store' {
  interface AccessorAreas {
    entries: ReturnType<typeof makeEntryAccessors>
  }
}
