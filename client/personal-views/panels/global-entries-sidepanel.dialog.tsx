import './sidepanel.css'
import {
  debounceValueForReloadingViewsAfterFilterChanged,
  joinNames,
  type Observable,
  type ObservableValue,
  peek,
  text,
} from '#client/core'
import { Button, DialogHeader, DialogToggle, defineDialog, Empty, NothingFound } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import { combineFilterTrees, getAllFilterTerms } from '#shared/filters/filter-tree'
import { shorten } from '#shared/text/shorten'
import { EntryRows } from '../entries/entry-rows'
import { type FieldsOfList, openGroupedEntries } from '../entries/grouped-entries'
import type { VirtualElement } from '../virtual/virtual-elements'

/** What the entries of each list have to meet besides, where no field is common to all of them. */
export interface EntryCondition {
  text: string
  filterFor(list: List, listElements: readonly ListElement[]): FilterTree | null
}

interface GlobalEntriesSidepanelInput {
  /** Without any: all lists. */
  restrictToListIds$?: Observable<readonly number[] | null | undefined>
  virtualFilter$: ObservableValue<FilterTree | null>
  virtualElements$: Observable<readonly VirtualElement[] | null>
  organizationId$?: Observable<number | null | undefined>
  workspace$?: Observable<Workspace | null | undefined>
  /** Only lists of the workspace and of those below it. */
  restrictSourcesToWorkspace?: boolean
  condition$?: Observable<EntryCondition | null>
}

/** More than these are counted instead of named. */
const maxNamed = 5
const maxNameLength = 50

/** The entries of many lists that a chart or widget counts, beside it. */
export const GlobalEntriesSidepanel = defineDialog<GlobalEntriesSidepanelInput>(
  'GlobalEntriesSidepanel',
  { isForm: false, size: 'small', dockableAs: 'entriesSidepanel', preferredDockMode: 'outerRight' },
  (props, scope) => {
    const { restrictToListIds$, virtualFilter$, virtualElements$, organizationId$, workspace$, condition$ } = props
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const appConfig = scope.service('appConfig')
    const dialogs = scope.service('TavrikUiDialogService')
    const virtual = scope.service('VirtualElementsService')
    const stringify = scope.service('stringifyFilterTree')
    const store = scope.service('TavrikStore')
    const { getTranslateValues } = scope.service('AppRules')
    const { getWorkspacesWithLists } = scope.service('CreationPlacesService')

    const isWanted = ({ id }: List) => {
      const ids = restrictToListIds$.getValue()
      return !ids?.length || ids.includes(id)
    }
    function getWorkspaces(): readonly Workspace[] {
      const workspace = workspace$.getValue()
      if (props.restrictSourcesToWorkspace$.getValue() && workspace)
        return cache.getWorkspaceAndDescendents({ workspaceId: workspace.id })
      const organizationId = organizationId$.getValue()
      const all = cache.workspaces$.getValue()
      return organizationId ? all.filter(each => each.organizationId === organizationId) : all
    }
    const workspaces$ = scope.ComputedObservableValue(() =>
      getWorkspaces().flatMap(workspace => {
        const lists = workspace.lists?.filter(isWanted) ?? []
        return lists.length ? [{ ...workspace, lists }] : []
      }),
    )
    const filter$ = scope.DebouncedObservableValue(virtualFilter$, debounceValueForReloadingViewsAfterFilterChanged)
    const buildFilterTree = (virtualFilterTree: FilterTree | null, { list, listElements }: FieldsOfList): FilterTree =>
      combineFilterTrees(
        virtual.concretizeVirtualFilterTree({
          virtualFilterTree,
          virtualElements: virtualElements$.getValue() ?? [],
          listElements,
        }),
        condition$.getValue()?.filterFor(list, listElements),
      ) ?? {}
    const entries = openGroupedEntries(scope, {
      lists$: scope.ComputedObservableValue(() => workspaces$.getValue().flatMap(({ lists }) => lists)),
      isReady$: scope.ComputedObservableValue(() => virtualElements$.getValue() !== null),
      getFilterTree: fields => buildFilterTree(filter$.getValue(), fields),
    })
    const filterText$ = scope.AsyncComputedObservableValue(
      [virtualFilter$, virtualElements$],
      (filterTree, elements) => (elements ? stringify({ filterTree, elements }) : ''),
      '',
    )

    function nameRestriction(): string | null {
      const ids = restrictToListIds$.getValue()
      if (!ids?.length) return null
      if (ids.length > maxNamed) return text('PERSONAL_VIEWS.LIST_COUNT', { count: ids.length })
      const lists = cache.listsById$.getValue()
      const sorted = ids.toSorted((id, other) => id - other)
      return joinNames(sorted.map(id => lists[id] && shorten(lists[id].name, maxNameLength)))
    }
    const editsFilter = () =>
      dialogs.createDialog(
        'VirtualFilterDialog',
        {
          virtualElements: peek(virtualElements$) ?? [],
          virtualFilterTree$: virtualFilter$ as ObservableValue<FilterTree | null>,
          offerToClearFilter: true,
        },
        { mode: 'dropdown' },
      )
    const getPlaces = () => getWorkspacesWithLists(workspaces$.getValue())
    const opensNewEntry = () =>
      appConfig.getInContext('GlobalAddEntryDialog')?.({
        getWorkspacesWithLists: getPlaces,
        async getFilterForList({ listId }: { listId: number }) {
          const list = peek(cache.listsById$)[listId]
          if (!list) return null
          return buildFilterTree(peek(virtualFilter$), { list, listElements: await store.elements({ listId }).load() })
        },
      }) ?? null

    return () => {
      const count = getAllFilterTerms(virtualFilter$.getValue()).length
      const said = [condition$.getValue()?.text, count > 0 && filterText$.getValue()].filter(Boolean).join(' · ')
      return (
        <>
          <DialogHeader title={text('ENTRIES', { ...getTranslateValues({}) })} />
          <div class="tavrik-sidepanel__tools">
            <span class="ui-muted ui-truncate">{nameRestriction()}</span>
            <span class="ui-push" />
            <DialogToggle opens={editsFilter}>
              <Button kind="quiet" size="s" icon="filter" title={filterText$.getValue()}>
                {text('PERSONAL_VIEWS.TERMS', { count })}
              </Button>
            </DialogToggle>
            {getPlaces().length > 0 && (
              <DialogToggle opens={opensNewEntry}>
                <Button kind="quiet" size="s" icon="plus" label={text('PERSONAL_VIEWS.NEW_ENTRY')} />
              </DialogToggle>
            )}
          </div>
          {said && <p class="tavrik-sidepanel__filter ui-meta">{said}</p>}
          <EntryRows
            entries={entries}
            label={text('ENTRIES', { ...getTranslateValues({}) })}
            showsList
            isPanel
            drawEmpty={() =>
              count ? (
                <NothingFound onClear={() => virtualFilter$.setValue({})} />
              ) : (
                <Empty icon="list" title={text('PERSONAL_VIEWS.NOTHING')} />
              )
            }
          />
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    GlobalEntriesSidepanel: typeof GlobalEntriesSidepanel
  }
}
