import { followDays } from '#client/controls'
import { allIdOf, batch, type CallbackSet, carryOut, type Observable, peek, type Scope, type Stop } from '#client/core'
import { DefaultListFilter } from '#client/filters'
import { asPasted, hasDialog, holdTypingForNextField, typingFor, whenComposed } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import { archiveEntries } from '../entries/archive-entries'
import type { EntryRights } from '../entry-rights'
import type { OpenListView } from '../open-view'
import { selectionOf } from '../selection/list-selection'
import type { ListCommands, ListViewContext } from '../views/define-list-view'

interface ContextInputs {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  view: OpenListView
  rights: EntryRights
  reloads: CallbackSet<void>
}

export function makeListViewContext(
  scope: Scope,
  { list$, listElements$, view, rights, reloads }: ContextInputs,
): ListViewContext {
  const collection = scope.service('CollectionService')
  const listId = peek(list$).id
  // What the view before this one showed. Not every view reports its entries.
  collection.setVisibleEntries([])
  collection.setLeftOutEntries(null)
  const criteria$ = scope.DistinctObservableValue(() => {
    const criteria = collection.getFilterFor({ listId })?.buildFilterCriteria()
    return criteria && !isFilterEmpty(criteria) ? criteria : null
  })
  const { zone$, today$ } = followDays(scope)
  const day$ = scope.DistinctObservableValue(() => `${today$.getValue()} ${zone$.getValue().id}`)
  // "Due today" asks for others after midnight: a new tree, by which all that follows the filter asks again.
  const filterTree$ = scope.ComputedObservableValue([criteria$, day$], criteria => criteria && { ...criteria })
  return {
    list$,
    listElements$,
    view,
    rights,
    filterTree$,
    selection: selectionOf(scope, listId),
    commands: makeCommands(scope, { list$, listElements$, rights, reloads }),
  }
}

const noValues = (): NewEntry => ({})

function makeCommands(
  scope: Scope,
  { list$, listElements$, rights, reloads }: Omit<ContextInputs, 'view'>,
): ListCommands {
  const collection = scope.service('CollectionService')
  const entryService = scope.service('EntryService')
  const listId = peek(list$).id
  let createInView: (() => void) | undefined
  let getValuesInView = noValues
  let isAskedFor = false

  function createEntry(): void {
    const list = peek(list$)
    if (!peek(rights.canCreate$)) return
    if (entryService.useDialogForCreationOfEntriesInList({ list })) {
      const filterTree = collection.getFilterFor({ listId })?.buildFilterCriteria()
      // People may turn away from the dialog.
      const request = { list$, listElements$, filterTree, entryPrototype: getValuesInView() }
      carryOut(entryService.openCreateEntryDialogForList(request))
      return
    }
    isAskedFor = createInView === undefined
    holdTypingForNextField()
    createInView?.()
  }
  const createSoon = () => scope.after(0, () => whenComposed(() => createInView?.()))
  function onCreateEntry(create: () => void, getValues = noValues): Stop {
    createInView = create
    getValuesInView = getValues
    if (isAskedFor) createSoon()
    else whenComposed(beginNewList)
    isAskedFor = false
    return scope.own(() => {
      if (createInView !== create) return
      createInView = undefined
      getValuesInView = noValues
    })
  }

  /** Whoever has just named the list goes on with its first entry. */
  function beginNewList(): void {
    const list = peek(list$)
    const typing = typingFor(list.uuid)
    if (!createInView || !peek(rights.canCreate$) || !typing) return
    const typed = typing.take().trimStart()
    if (entryService.useDialogForCreationOfEntriesInList({ list })) return
    // As keys, the tabs of a table would lead into the next row where it has more columns than the list.
    holdTypingForNextField(typed.includes('\t') ? asPasted(typed) : typed)
    createSoon()
  }
  scope.own(rights.canCreate$.onChange(() => whenComposed(beginNewList)))

  const archive: ListCommands['archive'] = leaving => archiveEntries(scope.service('Injector'), peek(list$), leaving)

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
    setLeftOutEntries: collection.setLeftOutEntries,
    setCounts: ({ total, filteredTotal }) =>
      batch(() => {
        collection.setEntriesCount(total)
        collection.setFilteredEntriesCount(filteredTotal)
        collection.setCollectionLoadingTo(false)
      }),
  }
}
