/** The entries of a list as one column of cards, open tasks first. */
import './list-view.css'
import { component, type Observable, ObservableValue, peek, type Stop, text } from '#client/core'
import { describeEmptySearch, getLoneSearch } from '#client/filters'
import {
  elementConfigOf,
  type ListViewProps,
  nameInSentence,
  type OpenEntries,
  openListEntries,
  reportVisibleEntries,
} from '#client/lists'
import { EntryCard, holdEditedCards } from '#client/lists/card'
import {
  Button,
  Count,
  DialogToggle,
  Empty,
  Loaded,
  makeVirtualScroller,
  NothingFound,
  VirtualScroller,
} from '#client/ui'
import {
  AddItemControl,
  type ColumnRow,
  cardDrags,
  cardLookOf,
  columnRows,
  EntryOfRow,
  explainSorting,
  isInManualOrder,
  lineLook,
  listenForCardShortcuts,
  rowsOfEntries,
} from '#client/viewModi/framework'
import type { ListElement } from '#contract/lists'
import { getTaskData } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { makeDoneActions, termOfDone } from './done-actions'
import type { ListSettings } from './list-settings'
import { doneGroup, groupTasks } from './task-groups'

export const ListView = component<ListViewProps>('tavrikListView', ({ context$ }, scope) => {
  const context = peek(context$)
  const entries = openListEntries(scope, context)
  return () => <Loaded of={entries.loading}>{() => <EntryList context={context} entries={entries} />}</Loaded>
})

interface EntryListProps extends ListViewProps {
  entries: OpenEntries
}

const rowHeight = 40
/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const

const EntryList = component<EntryListProps>('tavrikEntryList', ({ context$, entries$ }, scope) => {
  const context = peek(context$)
  const { list$, listElements$, view, filterTree$, selection, rights, commands } = context
  const entries = peek(entries$)
  const settings$ = view.settings$ as Observable<ListSettings>
  const creation = scope.service('EntryService')
  const dialogs = scope.service('TavrikUiDialogService')
  const collection = scope.service('CollectionService')
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )
  const showsDone$ = scope.ComputedObservableValue(() => settings$.getValue().doneTasksAreVisible !== false)

  // ---- Rows
  const canAdd$ = scope.ComputedObservableValue(
    () =>
      rights.canCreate$.getValue() &&
      !selection.isModeActive() &&
      !creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
  )
  const shown$ = scope.ComputedObservableValue(() =>
    groupTasks(entries.entries$.getValue(), {
      taskData: taskData$.getValue(),
      showsDone: showsDone$.getValue(),
      title: text('LIST_VIEW.DONE'),
    }),
  )
  const visible$ = scope.ComputedObservableValue([shown$], ({ entries }) => entries)
  reportVisibleEntries(scope, context, { ...entries, entries$: visible$ }, visible$)
  scope.own(
    ObservableValue.stream([shown$, taskData$, showsDone$], ({ groups }, taskData, showsDone) => {
      const count = groups.find(({ id }) => id === doneGroup)?.count ?? 0
      const terms = taskData?.done && !showsDone ? [termOfDone(taskData, { negated: true })] : undefined
      commands.setLeftOutEntries(terms ? { terms, count } : null)
    }),
  )
  const content$ = scope.ComputedObservableValue(() => {
    const shown = shown$.getValue()
    const isEmpty = shown.entries.length === 0 && shown.groups.length < 2
    return {
      entries: rowsOfEntries(shown.entries),
      groups: shown.groups,
      before: ['add'],
      after: isEmpty ? ['empty'] : ['end'],
    }
  })
  const rows$ = scope.ComputedObservableValue(() => columnRows(content$.getValue()))
  const scroller = makeVirtualScroller<ColumnRow>(scope, { rows$, rowHeight, preRenderRows: 3 })

  // ---- New entries
  const text$ = ObservableValue('')
  // A search may not let them pass. They stay in sight until people look for something else.
  const made: Stop[] = []
  const forgetMade = () => {
    for (const stop of made.splice(0)) stop()
  }
  scope.own(filterTree$.onChange(forgetMade))
  scope.own(forgetMade)
  function focusAddLine(): void {
    void scroller.scrollTo({ rowIndex: 0 })
    scope.after(0, () => scroller.findElement('add')?.querySelector('textarea')?.focus())
  }
  commands.onCreateEntry(focusAddLine)

  const dragging = cardDrags(scope, {
    canDrag: () => peek(rights.canEdit$),
    canReorder: () => isInManualOrder(peek(settings$).orderBy),
    explain: () => explainSorting(scope, peek(settings$).orderBy, peek(listElements$)),
  })
  const doneActions = makeDoneActions(scope, { context, taskData$ })
  const directives = [dragging.join(scope, scroller, undefined), holdEditedCards(scope, entries)]

  listenForCardShortcuts(scope, {
    scopeName: 'groupedEntriesScope',
    selection,
    scroller,
    leave: focusAddLine,
    canReorder: () => isInManualOrder(peek(settings$).orderBy) && peek(rights.canEdit$),
  })

  // ---- Order
  const saveSettings = (settings: ListSettings, step?: string) => {
    view.extendSettings(settings)
    void view.save({ undoAs: step ? { step } : undefined })
  }
  /** Nothing that is out of sight stays selected. */
  const toggleDone = () => {
    selection.clear()
    saveSettings({ doneTasksAreVisible: !peek(showsDone$) })
  }
  const sortedBy = () => {
    const [first] = settings$.getValue().orderBy ?? []
    const elementId = first && 'elementId' in first ? first.elementId : undefined
    const direction: 'asc' | 'desc' = first?.direction?.toLowerCase() === 'desc' ? 'desc' : 'asc'
    return { direction, element: listElements$.getValue().find(({ id }) => id === elementId) }
  }
  const chooseOrder = () => {
    const { direction, element } = sortedBy()
    const isOffered = (each: ListElement) => !elementConfigOf(peek(settings$), each).isHidden || each === element
    return dialogs.createDialog(
      'TavrikViewSortingDialog',
      {
        list: peek(list$),
        listElements: peek(listElements$).filter(isOffered),
        initialListElement: element,
        initialDirection: direction,
      },
      { mode: 'dropdown' },
    )
  }

  // ---- What each row shows
  const renderAddRow = () => {
    const { element, direction } = sortedBy()
    return (
      <div class="tavrik-list-view__add">
        {canAdd$.getValue() ? (
          <AddItemControl
            list$={list$}
            text$={text$}
            storageKey={`tavrik-new-entry-${list$.getValue().id}`}
            createListEntryPrototype={({ list, text: typed }) => {
              const uuid = createUUID()
              made.push(entries.showDespiteFilter(uuid))
              const listElements = peek(listElements$)
              return { ...collection.getListEntryUpdateOrCreateParams({ text: typed, list, listElements }), uuid }
            }}
            filter={() => peek(filterTree$)}
          />
        ) : (
          <span class="ui-push" />
        )}
        <DialogToggle
          opens={chooseOrder}
          onResult={({ listElement, direction, step }) =>
            saveSettings({ orderBy: listElement ? [{ elementId: listElement.id, direction }] : null }, step)
          }
        >
          <Button
            kind="quiet"
            size="s"
            icon={direction === 'desc' ? 'sort-descending' : 'sort-ascending'}
            label={element ? undefined : text('LIST_VIEW.ORDER')}
          >
            {element?.name}
          </Button>
        </DialogToggle>
      </div>
    )
  }
  const renderHeading = (title: string, count: number) => (
    <div class="tavrik-list-view__heading">
      <h2>{title}</h2>
      <Count value={count} />
      <span class="tavrik-list-view__heading-tools ui-push">
        {showsDone$.getValue() && rights.canEdit$.getValue() && (
          <Button kind="quiet" size="s" onPress={doneActions.change}>
            {text('LIST_VIEW.CHANGE_DONE')}
          </Button>
        )}
        {showsDone$.getValue() && rights.canArchive$.getValue() && (
          <Button kind="quiet" size="s" onPress={doneActions.archive}>
            {text('LIST_VIEW.ARCHIVE_DONE')}
          </Button>
        )}
        <Button kind="quiet" size="s" onPress={toggleDone}>
          {text(showsDone$.getValue() ? 'LIST_VIEW.HIDE_DONE' : 'LIST_VIEW.SHOW_DONE')}
        </Button>
      </span>
    </div>
  )
  const renderNothing = () => {
    const count = entries.total$.getValue()
    const name = nameInSentence(list$.getValue(), count || 2)
    const search = getLoneSearch(filterTree$.getValue())
    return count ? (
      <NothingFound
        search={search}
        text={search ? describeEmptySearch(search) : text('LIST_VIEW.HIDDEN', { count, name })}
        onClear={commands.clearFilter}
      />
    ) : (
      <Empty
        icon="list"
        title={text('LIST_VIEW.EMPTY.TITLE', { name })}
        text={canAdd$.getValue() ? text('LIST_VIEW.EMPTY.TEXT') : undefined}
      />
    )
  }
  const renderRow = (row$: Observable<ColumnRow>) => {
    const row = row$.getValue()
    if (row.type === 'title') return renderHeading(row.group.title ?? '', row.group.count ?? 0)
    if (row.type !== 'extra')
      return (
        <EntryOfRow row$={row$}>
          {entry$ => (
            <EntryCard
              list$={list$}
              entry$={entry$}
              oneLine
              {...cardLookOf(settings$.getValue(), lineLook)}
              reorderOnCheck={isInManualOrder(settings$.getValue().orderBy)}
            />
          )}
        </EntryOfRow>
      )
    if (row.key === 'add') return renderAddRow()
    return row.key === 'empty' ? renderNothing() : <div class="tavrik-list-view__end" />
  }

  return () => (
    <div class="tavrik-list-view">
      <VirtualScroller
        scroller={scroller}
        role="list"
        label={list$.getValue().name}
        directives={directives}
        kindOf={row => (row.type === 'extra' ? row.key : row.type)}
      >
        {(row$, placed) => (
          <div
            ref={placed}
            class="ui-virtual-rows__row ui-virtual-rows__row--measured tavrik-list-view__row"
            {...listItem}
          >
            {renderRow(row$)}
          </div>
        )}
      </VirtualScroller>
    </div>
  )
})
