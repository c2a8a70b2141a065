/** The entries of a list as cards, in columns by the categories or people that they hold. */
import './kanban-view.css'
import { sumBy } from 'es-toolkit'
import { carryOut, component, ObservableValue, peek, tavrikIsOnMobile, tavrikIsOnMobilePhone } from '#client/core'
import type { ListViewProps } from '#client/lists'
import { holdEditedCards } from '#client/lists/card'
import { Loaded, Skeleton } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { isFilterEmpty } from '#shared/filters/filter-tree'
import type { BoardAxis } from './board/board'
import { type Track, trackOf } from './board/combinations'
import { AddTrack } from './board-ends'
import { type BoardKeys, listenForBoardKeys } from './board-shortcuts'
import { readFigures, TrackName } from './cell-header'
import { KanbanCell } from './kanban-cell'
import { type Kanban, makeKanban } from './kanban-controller'
import { BoardLayout } from './layout/board-layout'
import { trackDragging } from './layout/track-dragging'
import { findByShortId, type KanbanSettings, placingFieldsOf, repairSettings, shortIdOf } from './settings'

/** Nobody prints more cards, and all of them would have to be loaded. */
const maxPrinted = 2000

export const KanbanView = component<ListViewProps>('tavrikKanbanView', ({ context$ }, scope) => {
  const context = peek(context$)
  const { view, listElements$ } = context
  const settings$ = view.settings$
  /** The short ids of the fields that the list has had since this is open. */
  const known = new Set<string>()
  let isOpen = false
  const repair = () => {
    const settings = peek(settings$) as KanbanSettings
    for (const element of peek(listElements$)) known.add(shortIdOf(element))
    // Somebody else may group by a field that they have just made: it comes here after their choice.
    if (isOpen && placingFieldsOf(settings).some(shortId => !known.has(shortId))) return
    const repaired = repairSettings(settings, peek(listElements$))
    if (!repaired) return
    view.extendSettings(repaired)
    // Whoever may not save it sees the board all the same.
    carryOut(view.save({ addToUndoStack: false }))
  }
  repair()
  isOpen = true
  scope.own(listElements$.onChange(repair))
  scope.own(settings$.onChange(repair))

  const axis = (name: 'sortByX' | 'sortByY') => {
    let shown: ListElement | undefined
    return scope.ComputedObservableValue(() => {
      const shortId = settings$.getValue()[name]
      const element = findByShortId(listElements$.getValue(), shortId)
      const isToCome = typeof shortId === 'string' && !known.has(shortId)
      if (element || !isToCome) shown = element
      return shown
    })
  }
  const x$ = axis('sortByX')
  const y$ = axis('sortByY')
  /** Another board for other fields. The same field may be renamed, or get a category. */
  const key$ = scope.DistinctObservableValue(() => [x$.getValue()?.uuid, y$.getValue()?.uuid].join('/'))
  let isFirst = true
  const board = (key: string) => {
    const takesFocus = isFirst
    isFirst = false
    return (
      <KanbanBoard
        key={key}
        context={context}
        x={x$.getValue() as ListElement}
        y={y$.getValue()}
        takesFocus={takesFocus}
      />
    )
  }
  return () => {
    const key = key$.getValue()
    return peek(x$) && board(key)
  }
})

interface KanbanBoardProps extends ListViewProps {
  /** An empty list is there to be filled: the line that adds entries is ready for typing. */
  takesFocus: boolean
  x: ListElement
  y: ListElement | undefined
}

const KanbanBoard = component<KanbanBoardProps>('tavrikKanbanBoard', ({ context$, x$, y$, takesFocus$ }, scope) => {
  const kanban = makeKanban(scope, { context: peek(context$), x$, y$ })
  const takesFocus = peek(takesFocus$) && !tavrikIsOnMobile
  return () => (
    <div class="tavrik-kanban-view">
      <Loaded of={kanban.board.loading} skeleton={<BoardSkeleton />}>
        {() => <BoardScreen kanban={kanban} takesFocus={takesFocus} />}
      </Loaded>
    </div>
  )
})

/** Three columns of different length. */
const BoardSkeleton = () => (
  <div class="ui-board tavrik-kanban-view__skeleton">
    {[4, 2, 3].map((count, column) => (
      <div key={column} class="ui-board__column">
        <div class="ui-board__header" />
        <div class="ui-board__cards">
          {Array.from({ length: count }, (_, index) => (
            <Skeleton key={index} />
          ))}
        </div>
      </div>
    ))}
  </div>
)

const BoardScreen = component<{ kanban: Kanban; takesFocus: boolean }>('tavrikKanbanScreen', (props, scope) => {
  const kanban = peek(props.kanban$)
  const { board, layout, context, canArrange$, canEditFields$, hasSections } = kanban
  const { list$, rights, commands } = context
  const keys: BoardKeys = listenForBoardKeys(scope, kanban)
  scope.own(kanban.onLeaveAddLine(keys.leaveAddLine))

  /** The track of the value that new entries begin with, else the first one. */
  const firstOf = (axis: BoardAxis) => {
    const { categories, persons } = peek(axis === 'x' ? board.x$ : board.y$)?.businessData ?? {}
    const { key } = trackOf((categories ?? persons ?? []) as number[])
    const [first, ...others] = kanban.tracksOf(axis)
    return others.find(track => track.ids.length > 0 && track.key === key) ?? first
  }
  const cellOf = (column: Track | undefined, section: Track | undefined) =>
    column && section ? board.cellAt(column, section) : undefined
  commands.onCreateEntry(() => {
    const cell = cellOf(firstOf('x'), firstOf('y'))
    if (cell) kanban.openAddLine(cell, 'top')
  })

  const empty = peek(props.takesFocus$) ? cellOf(peek(board.columns$)[0], peek(board.sections$)[0]) : undefined
  if (empty && peek(empty.total$) === 0) kanban.stateOf(empty).isAwaited$.setValue(true)

  // One column fills the screen there: what a search finds in another one would not be noticed.
  if (tavrikIsOnMobilePhone)
    scope.own(
      board.loading.state$.onChange(() => {
        if (!isFilterEmpty(peek(context.filterTree$))) void kanban.showHits()
      }),
    )

  // Printing waits for nothing, but whoever goes to the browser's menu for it leaves the page with the pointer before.
  scope.listen(document.documentElement, 'mouseleave', () => {
    const cells = [...board.openCells()]
    if (sumBy(cells, ({ total$ }) => peek(total$)) <= maxPrinted) for (const cell of cells) cell.loadForPrint()
  })

  const directives = [trackDragging(scope, layout, kanban.arranging), holdEditedCards(scope, board)]
  const ignored = () => [
    ...(peek(rights.canEdit$) ? ['.tavrik-badge'] : []),
    ...(peek(canArrange$) ? ['[data-track]'] : []),
  ]
  return () => (
    <BoardLayout
      layout={layout}
      label={list$.getValue().name}
      directives={directives}
      ignoresPress={ignored}
      renderSection={hasSections ? section => <SectionTitle kanban={kanban} section={section} /> : undefined}
      renderCell={(column, section) => <KanbanCell kanban={kanban} column={column} section={section} />}
      renderEnd={() => canEditFields$.getValue() && <AddTrack kanban={kanban} axis="x" />}
      renderBelow={() => canEditFields$.getValue() && <AddTrack kanban={kanban} axis="y" />}
    />
  )
})

const SectionTitle = component<{ kanban: Kanban; section: Track }>('tavrikKanbanSectionTitle', (props, scope) => {
  const kanban = peek(props.kanban$)
  const { board, canArrange$ } = kanban
  const dialogs = scope.service('TavrikUiDialogService')
  const { userSettings$ } = scope.service('AuthenticationService')
  const isOpen$ = ObservableValue(false)
  function openMenu(event: MouseEvent): void {
    const column = peek(board.columns$)[0]
    const section = peek(props.section$)
    if (!column) return
    const toggleElement = event.currentTarget as Element
    const given = { kanban, cell: board.cellAt(column, section), axis: 'y' } as const
    isOpen$.setValue(true)
    void dialogs
      .show('KanbanListHeaderDialog', given, { mode: 'dropdown', toggleElement })
      .finally(() => isOpen$.setValue(false))
  }
  return () => {
    const section = props.section$.getValue()
    const figures = board.figuresOfSection(section)
    const { count, sum, sumOf } = readFigures(kanban, figures, userSettings$.getValue().decimalFormat)
    return (
      <header
        class="tavrik-kanban-view__section-title"
        data-track={canArrange$.getValue() ? `y ${section.key}` : undefined}
      >
        <button
          type="button"
          class="tavrik-kanban-view__header__title"
          aria-haspopup="dialog"
          aria-expanded={isOpen$.getValue()}
          onClick={openMenu}
        >
          <TrackName kanban={kanban} axis="y" track={section} />
        </button>
        {count !== undefined && <span class="ui-count">{count}</span>}
        {sum !== undefined && (
          <span class="ui-count" title={sumOf}>
            {sum}
          </span>
        )}
      </header>
    )
  }
})
