/** What the parts of an open board share: its cells with their cards, and what is done with them. */
import {
  batch,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  tavrikIsOnMobilePhone,
} from '#client/core'
import type { ListViewContext } from '#client/lists'
import { makeVirtualScroller, type RowDrags, rowDrags, type VirtualScrollerModel } from '#client/ui'
import { type ColumnRow, columnRows, listTargets } from '#client/viewModi/framework'
import { type ListEntry, sortOrderOf } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { hasFormula } from '#shared/elements/elements'
import { type Board, type BoardAxis, openBoard } from './board/board'
import type { BoardCell } from './board/board-cell'
import { moveTrack, type Track } from './board/combinations'
import { makeBoardLayout } from './layout/make-board-layout'
import { canBeAddedUp, findByShortId, type KanbanSettings, readOrder } from './settings'
import { makeTrackNames } from './track-names'

/** A cell with what people do in it. It outlives the element that shows it. */
export interface CellState {
  cell: BoardCell
  scroller: VirtualScrollerModel<ColumnRow>
  /** What is typed into the line that adds entries. */
  text$: ObservableValue<string>
  addsAt$: ObservableValue<'top' | 'bottom'>
  /** Somebody is about to use that line. It takes the focus as soon as it is there. */
  isAwaited$: ObservableValue<boolean>
}

type LeaveAddLine = (cell: BoardCell, event: KeyboardEvent) => void

export type Kanban = ReturnType<typeof makeKanban>

/** In pixels: of a card that was never in the page, and of what stands around the cards of a cell. */
const cardHeight = 96
const sizes = { header: 44, addLine: 52, sectionTitle: 36, least: 180, leastToShowNext: 400 }

export function makeKanban(
  scope: Scope,
  {
    context,
    x$,
    y$,
  }: { context: ListViewContext; x$: Observable<ListElement>; y$: Observable<ListElement | undefined> },
) {
  const { list$, listElements$, view, rights } = context
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const settings$ = view.settings$ as Observable<KanbanSettings>
  const orderBy$ = scope.DistinctObservableValue(() => readOrder(settings$.getValue(), listElements$.getValue()))
  const sumOf$ = scope.DistinctObservableValue(() => {
    const element = findByShortId(listElements$.getValue(), settings$.getValue().aggregateBy)
    return element && canBeAddedUp(element) ? element : undefined
  })
  const board: Board = openBoard(scope, { context, x$, y$, orderBy$, sumOf$ })
  const isOrdered = () => orderBy$.getValue() !== null
  const may = (permission: 'updateCategoriesSortOrder' | 'updateListElements' | 'updateListAutomations') => {
    const answer$ = scope.setupObservableValue(
      store
        .currentUser()
        .setupObservablePermissions({ listId, workspaceId: peek(list$).workspaceId, permissions: [permission] }),
    )
    return scope.ComputedObservableValue(() => answer$.getValue() === true)
  }
  const canArrange$ = may('updateCategoriesSortOrder')
  /** By a formula: nobody moves entries to other columns, nor makes or renames one. */
  const isWorkedOut$ = scope.ComputedObservableValue(() =>
    [x$, y$].some(element$ => {
      const element = element$.getValue()
      return element !== undefined && hasFormula(element)
    }),
  )
  /** Else a new entry would stand elsewhere: a formula works out nothing for it yet. */
  const canAddTo = ({ column, section }: Pick<BoardCell, 'column' | 'section'>): boolean => {
    const takesNew = (element: ListElement | undefined, { ids }: Track) =>
      element === undefined || !hasFormula(element) || ids.length === 0
    return rights.canCreate$.getValue() && takesNew(x$.getValue(), column) && takesNew(y$.getValue(), section)
  }
  const mayEditFields$ = may('updateListElements')
  const canEditFields$ = scope.ComputedObservableValue(() => mayEditFields$.getValue() && !isWorkedOut$.getValue())

  // ---- Cells
  const states = new Map<BoardCell, CellState>()
  function stateOf(cell: BoardCell): CellState {
    const present = states.get(cell)
    if (present) return present
    const state: CellState = {
      cell,
      scroller: makeVirtualScroller<ColumnRow>(scope, {
        rows$: scope.ComputedObservableValue(() => columnRows({ entries: cell.entries$.getValue() })),
        rowHeight: cardHeight,
        preRenderRows: 2,
      }),
      text$: ObservableValue(''),
      addsAt$: ObservableValue<'top' | 'bottom'>('bottom'),
      isAwaited$: ObservableValue(false),
    }
    states.set(cell, state)
    return state
  }

  /** As high as the fullest cell, so that a section does not grow while people scroll along it. */
  function heightOf(section: Track, viewportHeight: number): number {
    // There a swipe leads from one to the next, as from column to column. The title of the next shows that there is one,
    // unless the phone lies on its side: then cards need the room.
    if (tavrikIsOnMobilePhone) {
      const showsNext = board.sections$.getValue().length > 1 && viewportHeight > sizes.leastToShowNext
      return showsNext ? viewportHeight - sizes.sectionTitle : viewportHeight
    }
    const largest = Math.max(sizes.least, viewportHeight * 0.75)
    const heights = board.columns$.getValue().map(column => {
      const cell = board.findOpenCell(column, section)
      const state = cell && states.get(cell)
      const { filteredTotal } = board.figuresOf(column, section)
      if (!state || filteredTotal * cardHeight > largest * 2) return filteredTotal * cardHeight
      return state.scroller.logic.totalHeightOfRows$.getValue()
    })
    const wanted = sizes.sectionTitle + sizes.header + sizes.addLine + Math.max(0, ...heights)
    return Math.round(Math.min(largest, Math.max(sizes.least, wanted)))
  }
  const hasSections = peek(y$) !== undefined
  const layout = makeBoardLayout<Track, Track>(scope, {
    columns$: board.columns$,
    sections$: board.sections$,
    heightOf: hasSections ? heightOf : undefined,
    hasEnd$: canEditFields$,
  })
  function showCell({ column, section }: BoardCell): Promise<void> {
    const indexOf = (tracks$: Observable<readonly Track[]>, { key }: Track) =>
      Math.max(
        0,
        peek(tracks$).findIndex(track => track.key === key),
      )
    return layout.scrollTo({
      columnIndex: indexOf(board.columns$, column),
      sectionIndex: indexOf(board.sections$, section),
    })
  }

  /** Where one cell fills the screen: leads from an empty one to the first that the filter left something in. */
  async function showHits(): Promise<void> {
    const { logic, viewport, columnWidth$ } = layout
    const columnInSight = Math.round(peek(logic.scrollLeft$) / (peek(columnWidth$) || 1))
    const sectionInSight = hasSections ? Math.round(peek(logic.scrollTop$) / (peek(viewport.viewportHeight$) || 1)) : 0
    const hits = peek(board.sections$).flatMap((section, sectionIndex) =>
      peek(board.columns$).flatMap((column, columnIndex) =>
        board.figuresOf(column, section).filteredTotal > 0 ? { columnIndex, sectionIndex } : [],
      ),
    )
    const isInSight = hits.some(
      ({ columnIndex, sectionIndex }) => columnIndex === columnInSight && sectionIndex === sectionInSight,
    )
    if (hits[0] && !isInSight) await layout.scrollTo(hits[0])
  }

  // ---- Moving entries
  /** Where a field says where it stands, and where it stands alone, its place in the list's own order is not meant. */
  async function moveEntry(entry: ListEntry, to: BoardCell, beforeAnchorUuid: string | null): Promise<void> {
    const { listId, uuid } = entry
    const y = peek(y$)
    const isPlaced = !peek(orderBy$) && peek(to.total$) > 0
    const move = store.entry({ listId, uuid }).reorder({
      elementIdX: peek(x$).id,
      valuesX: [...to.column.ids],
      ...(y && { elementIdY: y.id, valuesY: [...to.section.ids] }),
      ...(isPlaced ? { beforeAnchorUuid } : { sortOrder: sortOrderOf(entry) }),
    })
    await store.dispatch(move)
  }
  const findList = listTargets(scope)
  const names = makeTrackNames(scope, listId, listElements$)
  const drags: RowDrags<ColumnRow, BoardCell> = rowDrags<ColumnRow, BoardCell>({
    canDrag: row => row.type === 'entry' && peek(rights.canEdit$),
    accepts(row, _place, to) {
      if (row.type !== 'entry') return true
      const isHere = board.findCell(row.key) === to
      // Where the entries of a cell stand may be said by a field.
      return isHere ? !peek(orderBy$) : !peek(isWorkedOut$)
    },
    findTarget: (row, point) => (row.type === 'entry' ? findList(row.entry, point) : undefined),
    nameOf: ({ column }) => names.nameOf(peek(x$), column),
    async onDrop({ row, above, index, to, isAtOldPlace }) {
      void showCell(to)
      if (isAtOldPlace || row.type !== 'entry') return
      if (peek(orderBy$) || index === 0) return moveEntry(row.entry, to, null)
      const [anchor] = above?.type === 'entry' ? [above.entry] : await to.loadBetween(index - 1, index - 1)
      await moveEntry(row.entry, to, anchor?.uuid ?? null)
    },
  })

  // ---- Arranging columns and sections
  const elementOf = (axis: BoardAxis) => peek(axis === 'x' ? x$ : y$) as ListElement
  let before: readonly Track[] | undefined
  async function saveOrder(axis: BoardAxis, key: string): Promise<void> {
    const tracks = peek(axis === 'x' ? board.columns$ : board.sections$)
    const index = tracks.findIndex(track => track.key === key)
    const order = store.categorySortOrder({ listId, elementId: elementOf(axis).id })
    const anchor = tracks[index - 1]
    const moved = tracks[index] as Track
    await store.dispatch(order.sort({ beforeAnchorId: anchor ? [...anchor.ids] : -1, toSortId: [...moved.ids] }))
  }
  const tracksOf = (axis: BoardAxis) => peek(axis === 'x' ? board.columns$ : board.sections$)
  let tried: { axis: BoardAxis; key: string } | undefined
  const arranging = {
    canDrag$: canArrange$,
    tryPlace(axis: BoardAxis, key: string, index: number): void {
      before ??= tracksOf(axis)
      tried = { axis, key }
      board.arrange(axis, moveTrack(tracksOf(axis), key, index))
    },
    async endTrying(isDropped: boolean): Promise<void> {
      const former = before
      const moved = tried
      before = undefined
      tried = undefined
      if (!former || !moved) return
      try {
        if (!isDropped) throw undefined
        await saveOrder(moved.axis, moved.key)
      } catch {
        // The store has said why.
        board.arrange(moved.axis, former)
      }
    },
  }
  async function moveTrackBy(axis: BoardAxis, { key }: Track, way: 1 | -1): Promise<void> {
    const index = tracksOf(axis).findIndex(track => track.key === key) + way
    if (index < 0 || index >= tracksOf(axis).length) return
    batch(() => arranging.tryPlace(axis, key, index))
    await arranging.endTrying(true)
    void layout.scrollTo(axis === 'x' ? { columnIndex: index } : { columnIndex: 0, sectionIndex: index })
  }

  let listener: LeaveAddLine | undefined
  const creation = scope.service('EntryService')
  return {
    usesDialogForNewEntries: () => creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
    /** An arrow was pressed in the empty line that adds entries to a cell. */
    leaveAddLine: ((cell, event) => listener?.(cell, event)) as LeaveAddLine,
    onLeaveAddLine(listen: LeaveAddLine): Stop {
      listener = listen
      return () => {
        if (listener === listen) listener = undefined
      }
    },
    context,
    board,
    layout,
    settings$,
    sumOf$,
    orderBy$,
    isOrdered,
    hasSections,
    canArrange$,
    canEditFields$,
    isWorkedOut$,
    canAddTo,
    canEditAutomations$: may('updateListAutomations'),
    stateOf,
    showCell,
    showHits,
    moveEntry,
    drags,
    arranging,
    moveTrackBy,
    elementOf,
    tracksOf,
    names,
    /** Shows the line that adds entries to a cell, ready to be typed into. */
    openAddLine(cell: BoardCell, at: 'top' | 'bottom'): void {
      const { addsAt$, isAwaited$ } = stateOf(cell)
      void showCell(cell)
      addsAt$.setValue(at)
      isAwaited$.setValue(true)
    },
  }
}
