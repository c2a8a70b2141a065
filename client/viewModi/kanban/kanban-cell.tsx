/** One column of a board, or the part of it that lies in one section: its head, its cards, and the line that adds some. */
import { component, directive, joinSentences, peek, text } from '#client/core'
import { describeEmptySearch, getLoneSearch } from '#client/filters'
import { nameInSentence } from '#client/lists'
import { EntryCard } from '#client/lists/card'
import { type MenuItems, Skeleton, VirtualScroller } from '#client/ui'
import { AddItemControl, cardLookOf, EntryOfRow, FailedLoad } from '#client/viewModi/framework'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { keyOfCell, type Track } from './board/combinations'
import { CellHeader } from './cell-header'
import type { Kanban } from './kanban-controller'
import { makeSortOrders } from './sort-orders'

/**
 * The two tracks name the cell, which is then looked up with `board.cellAt`.
 */
interface KanbanCellProps {
  kanban: Kanban
  column: Track
  section: Track
}

export const boardLook = { maxListElements: 'MAX', imagePosition: 'right' } as const
/** A list element would place its items itself. */
const listItem = { role: 'listitem' } as const

export const KanbanCell = component<KanbanCellProps>('tavrikKanbanCell', (props, scope) => {
  // Taken once, like the two tracks: everything below is tied to this one cell, so another column
  // or section needs another instance.
  const kanban = peek(props.kanban$)
  const column = peek(props.column$)
  const section = peek(props.section$)
  const { board, context, settings$, names } = kanban
  const { list$, listElements$, filterTree$, rights } = context
  const cell = board.cellAt(column, section)
  // Asked of the kanban and not made here, because others act on it, too: the button in the head
  // opens the line through the kanban.
  const state = kanban.stateOf(cell)
  const { scroller, text$, addsAt$, isAwaited$ } = state
  const collection = scope.service('CollectionService')
  const creation = scope.service('EntryService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { firstRenderedRowIndex$, lastRenderedRowIndex$, totalHeightOfRows$ } = scroller.logic

  // Runs again whenever scrolling changes the rendered rows, and so tells the cell which rows are
  // in view.
  scope.createEffect(() => cell.show(firstRenderedRowIndex$.getValue(), lastRenderedRowIndex$.getValue()))
  // From 0 to -1 is an empty range: once this component is gone, no row of the cell is in view.
  scope.own(() => cell.show(0, -1))

  // ---- New entries
  const canAddHere$ = scope.ComputedObservableValue(
    () => kanban.canAddTo(cell) && !creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
  )
  const sortOrders = makeSortOrders(cell)
  let isShowingNew = false
  /** Whoever leaves the line with the key that adds an entry has it below the cards again before the entry is there. */
  let newestAt = peek(addsAt$)
  const showNew = () => {
    isShowingNew = false
    // The last row is the total less one. An empty cell gives -1, which is raised to 0 below.
    const rowIndex = newestAt === 'top' ? 0 : peek(cell.total$) - 1
    void scroller.scrollTo({ rowIndex: Math.max(0, rowIndex), minimalMovement: true, padding: 8 })
  }
  scope.own(cell.total$.onChange(() => isShowingNew && scope.after(0, showNew)))
  let addLine: HTMLElement | undefined
  // Waits a turn, so that a line which is just being opened can be rendered first. If it still
  // isn't there, `isAwaited$` stays true, and `attachAddLine` tries again as soon as the line is
  // mounted.
  const focusAddLine = () =>
    scope.after(0, () => {
      const field = peek(isAwaited$) ? addLine?.querySelector('textarea') : undefined
      if (!field) return
      // Settled before the focus moves, so that the line takes it once. This change calls
      // `focusAddLine` again, which then finds nothing awaited and does nothing.
      isAwaited$.setValue(false)
      field.focus()
    })
  scope.own(isAwaited$.onChange(focusAddLine))
  // Runs when the line is mounted, at the top or at the bottom. It keeps the element for
  // `focusAddLine` and returns what undoes this.
  const attachAddLine = directive<HTMLElement>(element => {
    addLine = element
    focusAddLine()
    const stop = scope.listen<KeyboardEvent>(element, 'keydown', event => {
      // Keys leave the line only while it is empty; with text they belong to the field. During
      // composition `text$` may still be empty although somebody is writing, hence the second
      // condition.
      if (!peek(text$) && !event.isComposing) kanban.leaveAddLine(cell, event)
    })
    return () => {
      stop()
      // When the line changes sides, the new element may be attached before the old one goes.
      // Without the comparison the old one would then wipe out the new one.
      if (addLine === element) addLine = undefined
    }
  })
  // Stands at one of two places in the cell, above the cards or below them. The storage key holds
  // the list and the cell, so that drafts of different cells stay apart: for the category 7 on a
  // board without sections it ends in "/7".
  const renderAddLine = () => (
    <div ref={attachAddLine} class="tavrik-kanban-view__add-item-control-container">
      <AddItemControl
        list$={list$}
        text$={text$}
        storageKey={`tavrik-new-entry-${peek(list$).id}-${keyOfCell(column, section)}`}
        createListEntryPrototype={async ({ list, text: typed, indexInBuffer }) => {
          // Noted before anything is awaited. The sort order and the later scrolling then agree on
          // the side, even if the line is left and `addsAt$` changes in the meantime.
          newestAt = peek(addsAt$)
          return {
            ...collection.getListEntryUpdateOrCreateParams({ text: typed, list, listElements: peek(listElements$) }),
            sortOrder: await sortOrders.next(newestAt, indexInBuffer),
          }
        }}
        isNewestFirst={peek(addsAt$) === 'top'}
        filter={() => board.filterOf(cell)}
        onListEntriesCreated={() => {
          isShowingNew = true
          showNew()
        }}
        onBlur={typed => {
          // A line left with nothing but blanks returns to the bottom; one with text stays where
          // it is, so that the draft doesn't jump.
          if (!typed.trim()) addsAt$.setValue('bottom')
        }}
      />
    </div>
  )

  // ---- Cards
  const isOnCard = ({ listElement }: { listElement: ListElement }) =>
    listElement.uuid !== peek(board.x$).uuid &&
    listElement.uuid !== peek(board.y$)?.uuid &&
    !elementcategoriesById[listElement.elementcategory as FieldTypeId].isStatic
  // Takes the entry first and gives a function that makes the menu. Whoever may not edit gets
  // false in place of the item.
  const cardActions = (entry: ListEntry) => (): MenuItems => [
    rights.canEdit$.getValue() && {
      title: text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.CHANGE_POSITION'),
      icon: 'layout-kanban',
      // Then a field says where it stands.
      isDisabled: kanban.isOrdered() || kanban.isWorkedOut$.getValue(),
      onPress: () => void dialogs.show('KanbanChangePositionDialog', { kanban, listEntry: entry }),
    },
  ]
  // The drags are the kanban's, and each cell joins them with its scroller. It is attached to the
  // whole section, so the head belongs to the area as well as the cards.
  const drops = directive<HTMLElement>(kanban.drags.join(scope, scroller, cell))

  // Called when no row is left to show. The total of the figures also counts what the filter
  // hides: at 5 the text says that entries are hidden, at 0 that there are none, with a hint for
  // those who may edit.
  const renderEmpty = () => {
    const { total } = board.figuresOf(column, section)
    // None takes the wording for several: 0 is passed on as 2, while 1 stays 1.
    const name = nameInSentence(list$.getValue(), total || 2)
    // A filter that is nothing but a search gets its own sentence; others get the number of hidden
    // entries.
    const search = getLoneSearch(filterTree$.getValue())
    // A function, so that the sentence is put together only when something is hidden.
    const hidden = () => (search ? describeEmptySearch(search) : text('KANBAN_VIEW.HIDDEN', { count: total, name }))
    return (
      <p class="tavrik-kanban-view__empty">
        {joinSentences([
          total > 0 ? hidden() : text('KANBAN_VIEW.EMPTY', { name }),
          total === 0 &&
            rights.canEdit$.getValue() &&
            !kanban.isWorkedOut$.getValue() &&
            text('KANBAN_VIEW.EMPTY_LIST_INSTRUCTIONS'),
        ])}
      </p>
    )
  }

  // Reads the observables at each rendering, whereas the cell and its handlers above are made
  // once. Rows that are not entries are drawn as skeletons. A failed load offers `cell.reload`
  // beneath the cards, and those already there stay. With sections an empty cell stays without a
  // sentence.
  return () => {
    const name = names.nameOf(board.x$.getValue(), column)
    const isAddedOnTop = addsAt$.getValue() === 'top'
    // Counts what the filter leaves, so a cell can be empty here although its figures have a
    // total.
    const isEmpty = cell.total$.getValue() === 0
    return (
      <section class="tavrik-kanban-view__column" aria-label={name} ref={drops}>
        <CellHeader kanban={kanban} cell={cell} canAddHere$={canAddHere$} />
        {canAddHere$.getValue() && isAddedOnTop && renderAddLine()}
        <div class="tavrik-kanban-view__cards">
          <div class="tavrik-kanban-view__scroller" style={{ flexBasis: `${totalHeightOfRows$.getValue()}px` }}>
            <VirtualScroller scroller={scroller} role="list" label={name} kindOf={({ type }) => type}>
              {(row$, placed) => (
                <div
                  ref={placed}
                  class="ui-virtual-rows__row ui-virtual-rows__row--measured tavrik-kanban-view__row"
                  {...listItem}
                >
                  {row$.getValue().type === 'entry' ? (
                    <EntryOfRow row$={row$}>
                      {entry$ => (
                        <EntryCard
                          list$={list$}
                          entry$={entry$}
                          {...cardLookOf(settings$.getValue(), boardLook)}
                          splitElementsFilter={isOnCard}
                          reorderOnCheck={!kanban.isOrdered()}
                          additionalControls={() => cardActions(peek(entry$))()}
                        />
                      )}
                    </EntryOfRow>
                  ) : (
                    <Skeleton />
                  )}
                </div>
              )}
            </VirtualScroller>
          </div>
          {cell.error$.getValue() !== undefined && <FailedLoad retry={cell.reload} />}
          {isEmpty && !kanban.hasSections && renderEmpty()}
          {canAddHere$.getValue() && !isAddedOnTop && renderAddLine()}
        </div>
      </section>
    )
  }
})
