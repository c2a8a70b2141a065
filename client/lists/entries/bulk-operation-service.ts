/**
 * `BulkOperationService`: one change of many entries of a list, as one action. People are asked before, and see that it runs.
 * The entries are the selected ones, those that are named, or all that pass a filter but those named.
 * Always true: an empty selection changes nothing.
 */
import { difference } from 'es-toolkit'
import { type Injector, joinSentences, text } from '#client/core'
import { ListFilter } from '#client/filters'
import { offerUndo } from '#client/shell'
import type { DialogName } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { Elementcategory } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { bulkKeys } from '#shared/entries/bulk-keys'
import { typeNameOf } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { describeDependents } from '../commands/dependents'
import { nameInSentence } from '../name-in-sentence'
import { archiveEntries, findFieldsToEmpty } from './archive-entries'
import { countEntries } from './count-entries'

export type BulkOperationService = ReturnType<typeof makeBulkOperationService>

declare module '#client/core' {
  interface Services {
    BulkOperationService: BulkOperationService
  }
}

/** What becomes of the values that the entries have. */
export const BulkOperationModi = { set: 'set', add: 'add', remove: 'remove', replace: 'replace' } as const
export type BulkOperationModus = keyof typeof BulkOperationModi

type AnyFilter = ListFilter | FilterTree | null

/** What `SetValueDialog` answers with. */
export interface ChosenValue {
  mode: BulkOperationModus
  listElement: ListElement
  /** With "replace": the value that is looked for. */
  value: unknown
  replaceWith?: unknown
}
export interface SetValueRequest {
  list: List
  /** The fields to choose from. */
  listElements: readonly ListElement[]
  selectedListElement?: ListElement
  filteredItemCount: number
  /** 0 where the change means everything that passes the filter. */
  numberOfSelectedListEntries: number
  /** Without it the question has to say that nothing brings the old values back. */
  canBeUndone?: boolean
}

interface ValueChange {
  list: List
  listElement: ListElement
  bulkOperationMode: BulkOperationModus
  valueToSet: unknown
  valueToReplace?: unknown
  filter: AnyFilter
  returnLimit?: number
  useSelection?: boolean
  /** Instead of what the filter and the selection say. */
  named?: readonly string[] | undefined
  /** By which the change can be taken back, whatever was done since. */
  step?: string
}
interface ValueQuestion {
  list: List
  filter: AnyFilter
  listEntriesFilteredTotal: number
  availableListElementsInDialog: readonly ListElement[]
  selectedListElementInDialog?: ListElement
  elementcategories?: readonly Pick<Elementcategory, 'id'>[]
  useSelection?: boolean
}
interface BulkSelection {
  list: List
  listEntryUuids: readonly string[]
  filter: AnyFilter
}
interface Counted extends BulkSelection {
  /** How many entries that are. */
  count: number
}

/** The store takes back no more changes than these at once. */
const maxUndoableEntries = 1000

const treeOf = (filter: AnyFilter): FilterTree | null =>
  filter instanceof ListFilter ? filter.buildFilterCriteria() : filter
const asStored = (value: unknown) => (value instanceof Date ? value.toISOString() : value)
const listIdOf = ({ id }: List) => id

export function makeBulkOperationService(injector: Injector) {
  const store = injector.get('TavrikStore')
  const toasts = injector.get('ToastService')
  const confirms = injector.get('TavrikConfirmService')
  const selection = injector.get('CollectionServiceSelectedEntries')
  const collection = injector.get('CollectionService')

  const doesElementSupportBulkOperations = ({ element }: { element: ListElement }): boolean =>
    !isEntryValueReadOnlyForElement(element) && bulkKeys[typeNameOf(element)] !== null

  const openSetValueDialog = (request: SetValueRequest): Promise<ChosenValue> =>
    injector
      .get('TavrikUiDialogService')
      .createDialog('SetValueDialog' as DialogName, request as never)
      .open() as Promise<ChosenValue>

  /**
   * Asks before a change. Where it is for all that pass the filter but some, `all` names them, unless they are too many.
   * Others that come from now on are not meant, also while the list is still being read.
   */
  async function askAbout<Answer>(
    { list, listEntryUuids, filter, count, isForAll }: Counted & { isForAll: boolean },
    ask: () => Promise<Answer>,
  ): Promise<{ answer: Answer; all?: readonly string[] | undefined }> {
    if (!isForAll || count > maxUndoableEntries) return { answer: await ask() }
    const entries = store.entries({ listId: listIdOf(list) })
    const left = [...listEntryUuids]
    const stop = entries.subscribe(({ added = [] }) => void left.push(...added.map(({ uuid }) => uuid)))
    try {
      const reading = entries.loadAll({ filter: treeOf(filter) }).catch(() => undefined)
      const answer = await ask()
      const all = (await reading)?.map(({ uuid }) => uuid)
      return { answer, all: all && difference(all, left) }
    } finally {
      stop()
    }
  }

  async function setValuesOfListEntriesViaFilter(change: ValueChange) {
    const {
      list,
      listElement,
      bulkOperationMode,
      valueToSet,
      valueToReplace,
      returnLimit = 100,
      useSelection = false,
      named,
    } = change
    const listId = listIdOf(list)
    const selectAll = !named && (!useSelection || selection.getSelectAllFlag({ listId }))
    const listEntryUuids = named ?? (useSelection ? selection.getSelectedListEntryUuids({ listId }) : [])
    if (!selectAll && !listEntryUuids.length) return undefined
    const isReplacing = bulkOperationMode === 'replace'
    const action = store.entries({ listId }).bulkAction({
      listElementId: listElement.id,
      listEntryUuids: [...listEntryUuids],
      selectAll,
      filter: named ? null : treeOf(change.filter),
      returnLimit,
      bulkAction: bulkOperationMode,
      value: asStored(isReplacing ? valueToReplace : valueToSet),
      ...(isReplacing && { replaceWith: asStored(valueToSet) }),
    })
    const dispatched = store.dispatch(action, { undoAs: { step: change.step } })
    return toasts.createSpinner(dispatched, { title: text('BULK_OPERATIONS.CHANGING_VALUES') })
  }

  /** Of entries that are named, or that the device holds. */
  const canUndo = async (listId: number, count: number, isNamed: boolean): Promise<boolean> =>
    count <= maxUndoableEntries && (isNamed || store.isListAvailableOffline({ listId }))
  /** Phones and tablets have no keys for it. */
  const offerToUndo = (title: string, step: string, message?: string) =>
    void offerUndo({ TavrikStore: store, ToastService: toasts }, { title, step, message })

  async function openModalAndSetValues(question: ValueQuestion): Promise<unknown> {
    const {
      list,
      availableListElementsInDialog: listElements,
      listEntriesFilteredTotal,
      elementcategories,
      useSelection = false,
    } = question
    const selectedListElement = question.selectedListElementInDialog ?? listElements.find(({ isPrimary }) => isPrimary)
    if (elementcategories?.every(({ id }) => id !== selectedListElement?.elementcategory)) throw undefined
    const listId = listIdOf(list)
    const filter = treeOf(question.filter)
    const count = useSelection
      ? selection.countSelectedListEntries({ listId, filteredCount: listEntriesFilteredTotal })
      : listEntriesFilteredTotal
    if (!count) return undefined
    const isNamed = useSelection && !selection.getSelectAllFlag({ listId })
    const canBeUndone = await canUndo(listId, count, isNamed)
    const getSelected = () => (useSelection ? selection.getSelectedListEntryUuids({ listId }) : [])
    const ask = () =>
      openSetValueDialog({
        list,
        listElements,
        selectedListElement,
        filteredItemCount: listEntriesFilteredTotal,
        numberOfSelectedListEntries: useSelection ? count : 0,
        canBeUndone,
      })
    const selected = { list, listEntryUuids: getSelected(), filter, count, isForAll: !isNamed }
    const { answer, all } = await askAbout(selected, ask)
    const { mode, listElement, value, replaceWith } = answer
    const values = mode === 'replace' ? { valueToReplace: value, valueToSet: replaceWith } : { valueToSet: value }
    const named = (isNamed || all) && new Set(all ?? getSelected())
    const step = createUUID()
    const changed = await setValuesOfListEntriesViaFilter({
      list,
      listElement,
      filter,
      bulkOperationMode: mode,
      useSelection,
      named: all,
      step,
      // All of them, to be counted.
      ...(canBeUndone && { returnLimit: count }),
      ...values,
    })
    if (!canBeUndone) return changed
    // Others follow, such as subtasks of what is done. And not each holds what is to be replaced.
    const isMeant = ({ uuid }: ListEntry) => !named || named.has(uuid)
    const changedCount = Math.min(changed?.filter(isMeant).length ?? 0, count)
    const title = text('BULK_OPERATIONS.CHANGED', { entries: countEntries(list, changedCount) })
    if (changedCount) offerToUndo(title, step)
    else toasts.create({ title, timeout: 'reading' })
    return changed
  }

  async function deprecateListEntriesViaFilter(
    given: BulkSelection & { listElements: readonly ListElement[]; shouldDeleteAll: boolean; count?: number },
  ) {
    const { list, listElements, filter } = given
    let { listEntryUuids, shouldDeleteAll } = given
    // With the flag the named ones are those that stay.
    const count =
      given.count ??
      (shouldDeleteAll ? collection.countSelectableEntries() - listEntryUuids.length : listEntryUuids.length)
    if (!shouldDeleteAll && !listEntryUuids.length) return undefined
    if (!shouldDeleteAll && listEntryUuids.length === 1) {
      const found = await store.entries({ listId: listIdOf(list) }).loadViaUUID({ uuids: [...listEntryUuids] })
      return archiveEntries(injector, list, found)
    }
    const entryNamePlural = nameInSentence(list, 2)
    const ask = async () => {
      await confirms.confirmDeprecateListEntries({ entryNamePlural, counted: countEntries(list, count) })
      const hasReferences = (await findFieldsToEmpty({ TavrikStore: store }, listElements)).length > 0
      const question = { list, listEntriesTotal: count }
      return (
        hasReferences &&
        injector.get('EntryService').openDeprecationConfirmationForEntriesContainingReferences(question)
      )
    }
    const selected = { list, listEntryUuids, filter, count, isForAll: shouldDeleteAll }
    const { answer: removeEntriesFromReferences, all } = await askAbout(selected, ask)
    if (all) [listEntryUuids, shouldDeleteAll] = [all, false]
    if (!shouldDeleteAll && !listEntryUuids.length) return undefined
    const deprecatedAt = new Date().toISOString()
    const action = store.entries({ listId: listIdOf(list) }).deprecate({
      listEntryUuids: [...listEntryUuids],
      shouldDeleteAll,
      filter: all ? null : treeOf(filter),
      removeEntriesFromReferences,
      deprecatedAt,
      // They were meant for what they are by now, and not by their names.
      ...(all && { base: {} }),
    })
    const canBeUndone = await canUndo(listIdOf(list), count, !shouldDeleteAll)
    const step = createUUID()
    const changed = await toasts.createSpinner(store.dispatch(action, { undoAs: { step } }), {
      title: text('LIST_ENTRIES.DEPRECATING_ENTRIES', { entryNamePlural }),
    })
    // What refers to them changes, too. Of a list that is not kept here nothing is known yet.
    const archived = changed?.filter(({ deprecated_at }) => deprecated_at && deprecated_at >= deprecatedAt) ?? []
    // Somebody else may have archived some of them while the question stood there.
    const named = new Set(listEntryUuids)
    const archivedCount =
      shouldDeleteAll || !archived.length ? count : archived.filter(({ uuid }) => named.has(uuid)).length
    if (canBeUndone)
      offerToUndo(
        text('LIST.ARCHIVED_MANY', { count: archivedCount, name: nameInSentence(list, archivedCount) }),
        step,
        archived.length > archivedCount ? text('LIST.ARCHIVED_BELOW') : undefined,
      )
    return changed
  }

  return {
    doesElementSupportBulkOperations,
    openSetValueDialog,
    setValuesOfListEntriesViaFilter,
    openModalAndSetValues,

    /** Of the open list. Without a field the dialog begins with the title. */
    async openBulkActionModalForSelectedEntries(selectedListElementInDialog?: ListElement): Promise<unknown> {
      const list = collection.getList()
      if (!list) return undefined
      return openModalAndSetValues({
        list,
        filter: collection.getSelectableFilter({ listId: listIdOf(list) }),
        listEntriesFilteredTotal: collection.countSelectableEntries(),
        availableListElementsInDialog: collection.getElements() ?? [],
        selectedListElementInDialog,
        useSelection: true,
      })
    },

    deprecateListEntriesViaFilter,
    async deprecateSelectedListEntries(): Promise<void> {
      const list = collection.getList()
      if (!list) return
      const listId = listIdOf(list)
      await deprecateListEntriesViaFilter({
        list,
        listElements: collection.getElements() ?? [],
        listEntryUuids: selection.getSelectedListEntryUuids({ listId }),
        shouldDeleteAll: selection.getSelectAllFlag({ listId }),
        filter: collection.getSelectableFilter({ listId }),
        count: selection.countSelectedListEntries({ listId }),
      })
      selection.resetSelection({ listId })
    },

    /** For good. */
    async deleteListEntriesViaFilter({
      list,
      listEntryUuids,
      shouldDeleteAll,
      filter,
      count,
    }: Counted & { shouldDeleteAll: boolean }) {
      const entryNamePlural = nameInSentence(list, 2)
      const tree = treeOf(filter)
      await confirms.confirmDelete({
        title: text('LIST_ENTRIES.DELETE_ENTRIES', { entryName: nameInSentence(list, count), count }),
        text: joinSentences([
          text('LIST_ENTRIES.CONFIRM_DELETION', { count }),
          await describeDependents(injector.get('TavrikStore'), [{ id: listIdOf(list) }], 'emptied'),
        ]),
      })
      const action = store
        .entries({ listId: listIdOf(list) })
        .delete({ listEntryUuids: [...listEntryUuids], shouldDeleteAll, filter: tree })
      return toasts.createSpinner(store.dispatch(action), {
        title: text('LIST_ENTRIES.DELETING_ENTRIES', { entryNamePlural }),
      })
    },

    async restoreListEntriesViaFilter({
      list,
      listEntryUuids,
      shouldRestoreAll,
      filter,
      count,
      movedAway,
    }: Counted & {
      shouldRestoreAll: boolean
      /** Some live on in another list. They stay archived, or are named and will stand in both. */
      movedAway?: 'left' | 'named' | undefined
    }) {
      const entryNamePlural = nameInSentence(list, 2)
      const tree = treeOf(filter)
      await confirms.confirm({
        title: text('LIST_ENTRIES.RESTORE_ENTRIES', { entryName: nameInSentence(list, count), count }),
        text: joinSentences([
          text('LIST_ENTRIES.CONFIRM_RESTORE', { count }),
          movedAway === 'left' && text('LIST_ENTRIES.MOVED_STAY_ARCHIVED'),
          movedAway === 'named' && text('LIST_ENTRIES.SOME_LIVE_ELSEWHERE'),
        ]),
        okButtonText: text('BUTTONS.RESTORE'),
        okButtonClass: 'tavrik-button--primary',
      })
      const action = store
        .entries({ listId: listIdOf(list) })
        .restore({ listEntryUuids: [...listEntryUuids], shouldRestoreAll, filter: tree })
      return toasts.createSpinner(store.dispatch(action), {
        title: text('LIST_ENTRIES.RESTORING_ENTRIES', { entryNamePlural }),
      })
    },
  }
}
