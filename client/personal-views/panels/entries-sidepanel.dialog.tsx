import './sidepanel.css'
import { type ObservableValue, peek, text } from '#client/core'
import { nameInSentence } from '#client/lists'
import { Button, DialogHeader, DialogToggle, defineDialog, Empty, type Load, Loaded } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { combineFilterTrees, isFilterEmpty } from '#shared/filters/filter-tree'
import { VirtualEntryList } from './virtual-entry-list'

interface EntriesSidepanelInput {
  list: List
  /** Filtered already. */
  entries: Load<readonly ListEntry[]>
  /** What the panel shows of the list. It sets null to show all of them. */
  filter$: ObservableValue<FilterTree | null>
}

/** The entries of the open list that a chart counts, beside the chart. */
export const EntriesSidepanel = defineDialog<EntriesSidepanelInput>(
  'EntriesSidepanel',
  { isForm: false, size: 'small', dockableAs: 'entriesSidepanel', preferredDockMode: 'outerRight' },
  ({ list$, entries$, filter$ }, scope) => {
    const entries = peek(entries$)
    const listEntries$ = scope.ComputedObservableValue((): readonly ListEntry[] => {
      const state = entries.state$.getValue()
      return state.at === 'loaded' ? state.value : []
    })
    const appConfig = scope.service('appConfig')
    const collection = scope.service('CollectionService')
    const { getTranslateValues } = scope.service('AppRules')
    const { id: listId, workspaceId } = peek(list$)
    const { setupObservablePermissions } = scope.service('TavrikStore').currentUser()
    const canCreate$ = scope.setupObservableValue(
      setupObservablePermissions({ listId, workspaceId, permissions: ['createListEntries'] }),
    )
    const opensNewEntry = () =>
      appConfig.getInContext('GlobalAddEntryDialog')?.({
        selectedList: peek(list$),
        getFilterForList({ listId }: { listId: number }) {
          const open = collection.getFilterFor({ listId })?.buildFilterCriteria()
          return combineFilterTrees(open, peek(filter$) as never) ?? {}
        },
      }) ?? null
    return () => {
      const list = list$.getValue()
      const count = listEntries$.getValue().length
      const isLoaded = entries.state$.getValue().at === 'loaded'
      const all = collection.countFilteredEntries()
      const values = { ...getTranslateValues({ list }) }
      const isFiltered = !isFilterEmpty(filter$.getValue())
      return (
        <>
          <DialogHeader title={text('ENTRIES', { ...values, entryNamePlural: list.itemNamePlural ?? '' })} />
          <div class="tavrik-sidepanel__tools">
            <span class="ui-muted">
              {isLoaded &&
                (count === all
                  ? text('ALL_ENTRIES', values)
                  : text('FILTERED_ENTRIES_COUNT', { ...values, filteredCount: count, count: all }))}
            </span>
            <span class="ui-push" />
            {isFiltered && (
              <Button kind="quiet" size="s" onPress={() => filter$.setValue(null)}>
                {text('UI.NOTHING_FOUND.CLEAR')}
              </Button>
            )}
            {canCreate$.getValue() && (
              <DialogToggle opens={opensNewEntry}>
                <Button
                  kind="quiet"
                  size="s"
                  icon="plus"
                  label={text('CREATE_ENTRY', { entryName: nameInSentence(list) })}
                />
              </DialogToggle>
            )}
          </div>
          <div class="tavrik-sidepanel__entries">
            <Loaded of={entries} empty={<Empty icon="list" title={text('PERSONAL_VIEWS.NOTHING')} />}>
              {() => <VirtualEntryList {...{ list$, entries$: listEntries$ }} />}
            </Loaded>
          </div>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    EntriesSidepanel: typeof EntriesSidepanel
  }
}
