import { allIdOf, batch, type CallbackSet, type Observable, peek, type Scope, type Stop, text } from '#client/core'
import { DefaultListFilter } from '#client/filters'
import { hasDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import type { EntryRights } from '../entry-rights'
import { nameInSentence } from '../name-in-sentence'
import type { ListView } from '../open-view'
import type { ListCommands, ListSelection, ListViewContext } from '../views/define-list-view'

interface ContextInputs {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  view: ListView
  rights: EntryRights
  reloads: CallbackSet<void>
}

export function makeListViewContext(
  scope: Scope,
  { list$, listElements$, view, rights, reloads }: ContextInputs,
): ListViewContext {
  const collection = scope.service('CollectionService')
  const listId = peek(list$).id as number
  const filterTree$ = scope.ComputedObservableValue(
    () => {
      const criteria = collection.getFilterFor({ listId })?.buildFilterCriteria()
      return criteria && !isFilterEmpty(criteria) ? criteria : null
    },
    { distinctUntilChanged: true },
  )
  return {
    ...{ list$, listElements$, view, rights, filterTree$ },
    selection: selectionOf(scope, listId),
    commands: makeCommands(scope, { list$, listElements$, rights, reloads }),
  }
}

export function selectionOf(scope: Scope, listId: number): ListSelection {
  const selected = scope.service('CollectionServiceSelectedEntries')
  const list = { listId }
  return {
    isSelected: listEntryUuid => selected.isListEntrySelected({ listId, listEntryUuid }),
    areAllSelected: () => selected.areAllListEntriesSelected(list),
    count: () => selected.countSelectedListEntries(list),
    toggle: (...uuids) => selected.toggleListEntriesSelected({ listId, listEntryUuids: uuids }),
    select: selectedUuids => selected.replaceSelection({ listId, selectedUuids }),
    selectAll: () => selected.setSelectAllFlag({ listId, selectAll: true }),
    clear: () => selected.resetSelection(list),
    isModeActive: () => selected.isEntrySelectionModeActive(list),
  }
}

function makeCommands(
  scope: Scope,
  { list$, listElements$, rights, reloads }: Omit<ContextInputs, 'view'>,
): ListCommands {
  const collection = scope.service('CollectionService')
  const entryService = scope.service('EntryService')
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const listId = peek(list$).id as number
  let createInView: (() => void) | undefined
  let isAskedFor = false

  function createEntry(): void {
    const list = peek(list$)
    if (!peek(rights.canCreate$)) return
    if (entryService.useDialogForCreationOfEntriesInList({ list })) {
      const filterTree = collection.getFilterFor({ listId })?.buildFilterCriteria()
      // People may turn away from the dialog.
      return void Promise.allSettled([entryService.openCreateEntryDialogForList({ list$, listElements$, filterTree })])
    }
    isAskedFor = createInView === undefined
    createInView?.()
  }
  function onCreateEntry(create: () => void): Stop {
    createInView = create
    if (isAskedFor) scope.after(0, create)
    isAskedFor = false
    return scope.own(() => {
      if (createInView === create) createInView = undefined
    })
  }

  async function archive(leaving: readonly ListEntry[]): Promise<void> {
    const [only] = leaving
    if (!only) return
    const many = { listEntryUuids: leaving.map(({ uuid }) => uuid) }
    const isOne = leaving.length === 1
    const one = store.entry({ listId, uuid: only.uuid })
    await store.dispatch(isOne ? one.deprecate({}) : store.entries({ listId }).deprecate(many))
    // These entries, whatever else was done since.
    const bringBack = () => void store.dispatch(isOne ? one.restore() : store.entries({ listId }).restore(many))
    const name = nameInSentence(peek(list$), leaving.length)
    const title = isOne
      ? text('LIST.ARCHIVED_ONE', { name: only.displayString || name })
      : text('LIST.ARCHIVED_MANY', { count: leaving.length, name })
    toasts.success(title, { action: { title: text('LIST.UNDO'), isUndo: true, onPress: bringBack } })
  }

  const openEntry: ListCommands['openEntry'] = entry => {
    const target = { entryAllId: allIdOf(entry), entryName: entry.displayString ?? undefined }
    void scope.service('TavrikUrlService').goToEntryState(target)
  }

  return {
    createEntry,
    onCreateEntry,
    archive,
    openEntry: hasDialog('EntryDetailsDialog') ? openEntry : undefined,
    clearFilter: () =>
      collection.setFilter(
        DefaultListFilter({
          currentUser: peek(scope.service('AuthenticationService').currentUser$),
          list: peek(list$),
        }),
      ),
    onReloadNeeded: reload => scope.own(reloads.onChange(reload)),
    setVisibleEntries: collection.setVisibleEntries,
    setCounts: ({ total, filteredTotal }) =>
      batch(() => {
        collection.setEntriesCount(total)
        collection.setFilteredEntriesCount(filteredTotal)
        collection.setCollectionLoadingTo(false)
      }),
  }
}
