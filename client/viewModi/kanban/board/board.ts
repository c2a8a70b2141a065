/**
 * The open board of a list: its columns, sections and cells, what is counted of them, and how all of that follows the
 * changes of everybody. It never holds the whole list: a cell has its first entries, and those that somebody looked at.
 *
 * Where a changed entry belongs is worked out here at once. What can't be known here, such as where an entry was that
 * nobody looked at, is counted anew a moment later by one request for the whole board.
 */
import { groupBy, sumBy } from 'es-toolkit'
import { batch, keepTrying, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { followFilter, followNewEntries, type ListViewContext } from '#client/lists'
import { type Load, load } from '#client/ui'
import type { FilterTree, ListEntry, OrderCriterion } from '#contract/entries'
import type { CountRecord, KanbanAggregations, KanbanData, SumRecord } from '#contract/entry-queries'
import type { ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { aggegrateModi } from '#shared/formats/aggregations'
import { compileOrder } from '#shared/sorting/entry-order'
import { type BoardCell, makeBoardCell } from './board-cell'
import {
  areReordered,
  arrangeTracks,
  keyOfCell,
  onlySection,
  type Track,
  trackOf,
  trackOfEntry,
  valueKeyOf,
} from './combinations'
import { type Due, type Refresh, type RefreshEvent, stepRefresh } from './refresh'

export interface BoardInputs {
  context: ListViewContext
  x$: Observable<ListElement>
  y$: Observable<ListElement | undefined>
  /** Null: the order that people make by hand. */
  orderBy$: Observable<readonly OrderCriterion[] | null>
  /** The field whose numbers are added up. */
  sumOf$: Observable<ListElement | undefined>
}

/** Of a cell. With a filter the second of each pair is what is left. */
export interface Figures {
  total: number
  filteredTotal: number
  aggregation?: number
  filteredAggregation?: number
}
const nothing: Figures = { total: 0, filteredTotal: 0 }

type FiguresByCell = ReadonlyMap<string, Figures>
export type BoardAxis = 'x' | 'y'
export type Board = ReturnType<typeof openBoard>

/**
 * Of each column at first: more than a high screen shows. The others come once somebody scrolls there: a board can have
 * forty columns. With sections there are many more cells, and little is seen of each.
 */
const firstEntries = { ofColumn: 40, ofCell: 20 }
/** In milliseconds: after the last change, and from one count to the next. */
const countDelay = 300
const countPace = 1500
/** A filter that is being typed is asked for once, in milliseconds after the last key. */
const filterPace = 300
const byHand: readonly OrderCriterion[] = [{ column: 'sortOrder', direction: 'asc' }]

export function openBoard(scope: Scope, { context, x$, y$, orderBy$, sumOf$ }: BoardInputs) {
  const { list$, listElements$, filterTree$, commands } = context
  const listId = peek(list$).id
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const accessor = store.entries({ listId })

  // ---- The question
  const filter$ = scope.DebouncedObservableValue(filterTree$, filterPace)
  const order$ = scope.ComputedObservableValue([orderBy$, listElements$, currentUser$], (orderBy, elements, user) =>
    compileOrder([...(orderBy ?? byHand)], { listElements: elements, currentUser: user }),
  )
  const isWanted$ = followFilter(scope, { filterTree$: filter$, listElements$ })
  const newUuids$ = followNewEntries(scope, filter$)
  /** Of these the ones that the filter leaves out. They are shown, and counted nowhere. */
  const uncounted$ = ObservableValue<readonly ListEntry[]>([])
  const isShown = (entry: ListEntry) => !entry.deprecated_at && peek(isWanted$)(entry)
  const columnOf = (entry: ListEntry) => trackOfEntry(peek(x$), entry)
  const sectionOf = (entry: ListEntry) => trackOfEntry(peek(y$), entry)
  const keyFor = (entry: ListEntry) => keyOfCell(columnOf(entry), sectionOf(entry))

  const question = () => {
    const sumOf = peek(sumOf$)
    return {
      filter: peek(filter$),
      elementIdX: peek(x$).id,
      elementIdY: peek(y$)?.id ?? null,
      aggregateParams: sumOf
        ? { elementId: sumOf.id, aggregateModus: aggegrateModi.SUM, identifier: 'kanban-aggregations' }
        : null,
      orderBy: peek(orderBy$) as OrderCriterion[] | null,
    }
  }
  /** What an entry must meet to stand in this cell. */
  function filterOf({ column, section }: { column: Track; section: Track }): FilterTree {
    const { term, filterTree } = makeFilterTreeBuilder({ listElements: peek(listElements$) })
    const holds = (element: ListElement, { ids }: Track) =>
      term({ elementId: element.id, modus: filterTermModi.EQUALS, value: [...ids] })
    const y = peek(y$)
    return filterTree({
      terms: [holds(peek(x$), column), ...(y ? [holds(y, section)] : [])],
      baseTree: (peek(filter$) ?? {}) as FilterTree,
    })
  }

  // ---- What is on show
  const figures$ = ObservableValue<FiguresByCell>(new Map())
  const arranged$ = { x: ObservableValue<readonly Track[]>([]), y: ObservableValue<readonly Track[]>([]) }
  const hidden$ = ObservableValue<ReadonlySet<string>>(new Set())
  const cells = new Map<string, BoardCell>()
  /** Where loaded entries were last seen. */
  const places = new Map<string, BoardCell>()
  /** Every cell that was ever counted, by its key. */
  const tracksByCell = new Map<string, { column: Track; section: Track }>()

  const cellAt = (column: Track, section: Track): BoardCell => {
    const key = keyOfCell(column, section)
    const present = cells.get(key)
    if (present) return present
    const cell: BoardCell = makeBoardCell(scope, {
      column,
      section,
      order$,
      uncounted$: scope.ComputedObservableValue([uncounted$], all => all.filter(entry => keyFor(entry) === key)),
      loadEntries: range =>
        accessor.load({
          filter: filterOf({ column, section }),
          ...range,
          orderBy: [...(peek(orderBy$) ?? byHand)],
        }) as Promise<ListEntry[]>,
      belongs: entry => isShown(entry) && keyFor(entry) === key,
      onLoaded: entries => {
        for (const { uuid } of entries) places.set(uuid, cell)
      },
      onGrown: report,
      onDoubt: countSoon,
    })
    cells.set(key, cell)
    tracksByCell.set(key, { column, section })
    return cell
  }
  const cellOf = (entry: ListEntry) => cellAt(columnOf(entry), sectionOf(entry))
  const findCell = (uuid: string): BoardCell | undefined => {
    const cell = places.get(uuid)
    return cell && peek(cell.entries$).placeOf(uuid) >= 0 ? cell : undefined
  }

  /** Where the board has entries; with `filteredTotal` only those that the filter lets pass. */
  const filled = (axis: BoardAxis, by: 'total' | 'filteredTotal' = 'total'): Track[] => {
    const tracks = new Map<string, Track>()
    for (const [key, figures] of figures$.getValue()) {
      const cell = figures[by] > 0 ? tracksByCell.get(key) : undefined
      const track = axis === 'x' ? cell?.column : cell?.section
      if (track) tracks.set(track.key, track)
    }
    return [...tracks.values()]
  }
  const tracks = (axis: BoardAxis, element$: Observable<ListElement | undefined>) =>
    scope.DistinctObservableValue((): readonly Track[] => {
      const element = element$.getValue()
      if (!element) return [onlySection]
      const present = filled(axis)
      const hidden = hidden$.getValue()
      const shown = new Set(filled(axis, 'filteredTotal').map(({ key }) => key))
      return arrangeTracks({ arranged: arranged$[axis].getValue(), element, filled: present }).filter(
        ({ key }) => !hidden.has(`${axis} ${key}`) || shown.has(key),
      )
    })
  const columns$ = tracks('x', x$)
  const sections$ = tracks('y', y$)

  // ---- Loading
  const trackIn = (record: object, element: ListElement | undefined): Track =>
    element ? trackOf((record as Record<string, number[]>)[valueKeyOf(element)]) : onlySection
  function readFigures({ kanbanCountData, kanbanAggregationData }: KanbanAggregations): FiguresByCell {
    const figures = new Map<string, Figures>()
    const keyOf = (record: CountRecord | SumRecord) => {
      const column = trackIn(record, peek(x$))
      const section = trackIn(record, peek(y$))
      const key = keyOfCell(column, section)
      tracksByCell.set(key, { column, section })
      return key
    }
    for (const record of kanbanCountData.totalPerCell) {
      const { total, filteredTotal } = record as unknown as Figures
      figures.set(keyOf(record), { total, filteredTotal })
    }
    for (const record of kanbanAggregationData.aggregationsPerCell) {
      const { aggregation, filteredAggregation } = record as unknown as Figures
      const key = keyOf(record)
      figures.set(key, { ...(figures.get(key) ?? nothing), aggregation, filteredAggregation })
    }
    return figures
  }

  /** Cards in which somebody types: what would take them away waits. */
  const inUse = new Map<string, EntryChanges | undefined>()
  /** The store says when that changes, by having everything loaded anew. */
  let isKeptHere = false
  const hasUnsentChanges = () =>
    store.getQueue().some(({ identifiers, error }) => !error && (identifiers as { listId?: number }).listId === listId)
  /** A card in use stands where nobody else counts it. The device knows what isn't sent yet; the server does not. */
  const canAsk = (due: Due) =>
    !inUse.size && ((isKeptHere && !peek(y$)) || (peek(store.isOnline$) && (due === 'board' || !hasUnsentChanges())))

  let refresh: Refresh = { at: 'resting', due: 'nothing' }
  let endPause: Stop = () => {}
  let nextCount = 0
  function send(event: RefreshEvent, added: Due = 'nothing'): void {
    if (scope.isEnded) return
    const { at } = refresh
    refresh = stepRefresh(refresh, event, added, canAsk)
    if (refresh.at === at) return
    endPause()
    if (refresh.at === 'pausing') {
      const pause = refresh.due === 'count' ? Math.max(countDelay, nextCount - performance.now()) : countPace
      endPause = scope.after(pause, () => send('paused'))
    }
    if (refresh.at === 'counting') count().catch(goOnLater)
    // What is on show stays, also when that fails.
    if (refresh.at === 'loading' && event !== 'asked') loadBoard('board').catch(goOnLater)
  }
  const goOn = () => send('doubt')
  const goOnLater = keepTrying(scope, async () => goOn())
  const countSoon = () => send('doubt', 'count')

  /** What everybody did since the running request began. */
  let meanwhile: EntryChanges[] | undefined
  /** An answer is dropped when a later request has taken its place. */
  async function ask<T>(request: Promise<T>, dueOnFailure: Due, take: (answer: T, missed: EntryChanges[]) => void) {
    const missed: EntryChanges[] = []
    meanwhile = missed
    try {
      const answer = await request
      if (meanwhile !== missed || scope.isEnded) return
      meanwhile = undefined
      send('answered', missed.length || !canAsk('count') ? 'count' : 'nothing')
      batch(() => take(answer, missed))
    } catch (error) {
      if (meanwhile === missed) {
        meanwhile = undefined
        send('failed', dueOnFailure)
      }
      throw error
    }
  }
  function loadBoard(dueOnFailure: Due): Promise<void> {
    const uuids = [...peek(newUuids$)]
    const request = Promise.all([
      accessor.loadForKanbanView({
        ...question(),
        skipPerCategory: 0,
        limitPerCategory: peek(y$) ? firstEntries.ofCell : firstEntries.ofColumn,
      }),
      uuids.length ? accessor.loadViaUUID({ uuids }) : [],
      store.isListAvailableOffline({ listId }),
    ])
    return ask(request, dueOnFailure, ([answer, made, isKept], missed) => {
      isKeptHere = isKept
      uncounted$.setValue(made.filter(entry => !isShown(entry)))
      takeBoard(answer)
      for (const changes of missed) hear(changes)
      if (peek(loading.state$).at === 'failed') loading.setValue()
    })
  }
  function takeBoard(answer: KanbanData): void {
    const figures = readFigures(answer)
    arranged$.x.setValue(answer.kanbanSortedCategoryIdsX.map(trackOf))
    arranged$.y.setValue(answer.kanbanSortedCategoryIdsY.map(trackOf))
    figures$.setValue(figures)
    const loaded = groupBy(answer.kanbanData.filter(isShown), keyFor)
    for (const [key, entries] of Object.entries(loaded)) {
      const [first] = entries
      if (first) cellAt(columnOf(first), sectionOf(first)).fill(entries, figures.get(key)?.filteredTotal ?? 0)
    }
    for (const [key, cell] of cells) if (!loaded[key]) cell.fill([], figures.get(key)?.filteredTotal ?? 0)
    report()
  }
  const loading: Load<void> = load(scope, () => {
    send('asked')
    return loadBoard('nothing')
  })
  for (const asked$ of [filter$, orderBy$]) scope.own(asked$.onChange(loading.reload))

  function count(): Promise<void> {
    nextCount = performance.now() + countPace
    return ask(accessor.loadAggregationsForKanbanView(question()), 'count', (answer, missed) => {
      // Counted before the last changes, it would take them back.
      if (missed.length) return
      const figures = readFigures(answer)
      figures$.setValue(figures)
      for (const [key, cell] of cells) cell.count(figures.get(key)?.filteredTotal ?? 0)
      report()
    })
  }
  scope.own(store.onQueueChange(goOn))
  scope.own(store.isOnline$.onChange(goOn))
  scope.own(sumOf$.onChange(countSoon))

  /** For the bar, and for whoever walks through the entries. */
  function report(): void {
    const counted = [...peek(figures$).values()]
    commands.setCounts({
      total: sumBy(counted, ({ total }) => total),
      filteredTotal: sumBy(counted, ({ filteredTotal }) => filteredTotal),
    })
    const rows = peek(sections$).flatMap(section => peek(columns$).map(column => cells.get(keyOfCell(column, section))))
    commands.setVisibleEntries(
      rows.flatMap(cell => (cell ? peek(cell.entries$).stretches.flatMap(({ entries }) => entries) : [])),
      { isPartial: true },
    )
  }

  // ---- What everybody does
  interface EntryChanges {
    present: readonly ListEntry[]
    gone: readonly ListEntry[]
  }
  function step(figures: Map<string, Figures>, key: string, total: number, filteredTotal: number): void {
    const held = figures.get(key) ?? nothing
    figures.set(key, {
      ...held,
      total: Math.max(0, held.total + total),
      filteredTotal: Math.max(0, held.filteredTotal + filteredTotal),
    })
  }
  function change(figures: Map<string, Figures>, entry: ListEntry, isGone: boolean): void {
    const from = findCell(entry.uuid)
    const isLive = !isGone && !entry.deprecated_at
    const to = isLive ? cellOf(entry) : undefined
    const order = peek(order$)
    const others = peek(uncounted$).filter(({ uuid }) => uuid !== entry.uuid)
    const isUncounted = isLive && !isShown(entry) && peek(newUuids$).has(entry.uuid)
    if (isUncounted || others.length < peek(uncounted$).length)
      uncounted$.setValue(isUncounted ? [...others, entry] : others)
    if (from && from === to && isShown(entry)) {
      from.change(entry, order)
      return
    }
    const cellKey = (cell: BoardCell) => keyOfCell(cell.column, cell.section)
    if (!from) {
      // Where it was, or whether it was there at all, is not known here.
      countSoon()
      if (to && isShown(entry) && to.put(entry, { order, isNew: false })) step(figures, cellKey(to), 1, 1)
      return
    }
    from.remove(entry.uuid)
    places.delete(entry.uuid)
    step(figures, cellKey(from), from === to ? 0 : -1, -1)
    if (!to) return
    if (isShown(entry)) to.put(entry, { order, isNew: true })
    step(figures, cellKey(to), from === to ? 0 : 1, Number(isShown(entry)))
  }
  function hear({ present, gone }: EntryChanges): void {
    meanwhile?.push({ present, gone })
    const figures = new Map(peek(figures$))
    const take = (entry: ListEntry, isGone: boolean) => {
      const cell = findCell(entry.uuid)
      const stays = !isGone && isShown(entry) && cell && keyOfCell(cell.column, cell.section) === keyFor(entry)
      if (inUse.has(entry.uuid) && cell && !stays)
        inUse.set(entry.uuid, isGone ? { present: [], gone: [entry] } : { present: [entry], gone: [] })
      else change(figures, entry, isGone)
    }
    batch(() => {
      for (const entry of present) take(entry, false)
      for (const entry of gone) take(entry, true)
      figures$.setValue(figures)
    })
    report()
    if (peek(sumOf$)) countSoon()
  }
  scope.own(
    accessor.subscribe(({ added = [], changed = [], removed = [], deleted = [] }) =>
      hear({ present: [...added, ...changed], gone: [...removed, ...deleted] }),
    ),
  )
  scope.own(commands.onReloadNeeded(() => send('doubt', 'board')))

  // ---- The order of columns and sections
  const followOrder = (axis: BoardAxis, element$: Observable<ListElement | undefined>) => {
    let before: ListElement | undefined
    scope.follow(element$, (element, life) => {
      if (before && element?.uuid === before.uuid && areReordered(before, element)) send('doubt', 'order')
      before = element
      if (!element) return
      const order = store.categorySortOrder({ listId, elementId: element.id })
      life.own(order.subscribe(({ sortedCategoryIds }) => arranged$[axis].setValue(sortedCategoryIds.map(trackOf))))
    })
  }
  followOrder('x', x$)
  followOrder('y', y$)

  return {
    loading,
    x$,
    y$,
    columns$,
    sections$,
    order$,
    cellAt,
    /** That shows the entry. */
    findCell(uuid: string): BoardCell | undefined {
      const uncounted = peek(uncounted$).find(entry => entry.uuid === uuid)
      return uncounted ? cellOf(uncounted) : findCell(uuid)
    },
    /** Also of an entry that is not loaded. */
    cellOf,
    /** Without opening one. */
    findOpenCell: (column: Track, section: Track): BoardCell | undefined => cells.get(keyOfCell(column, section)),
    openCells: (): Iterable<BoardCell> => cells.values(),
    filterOf,
    figuresOf: (column: Track, section: Track): Figures =>
      figures$.getValue().get(keyOfCell(column, section)) ?? nothing,
    /** With what the filter lets pass, in any section. */
    isColumnEmpty: (column: Track): boolean =>
      sections$.getValue().every(section => !figures$.getValue().get(keyOfCell(column, section))?.filteredTotal),
    /** Of all sections, whatever is filtered. */
    countOfColumn: (column: Track): number =>
      sumBy(sections$.getValue(), section => figures$.getValue().get(keyOfCell(column, section))?.total ?? 0),
    /** All cells of a section together. */
    figuresOfSection(section: Track): Figures {
      const all = columns$.getValue().map(column => figures$.getValue().get(keyOfCell(column, section)) ?? nothing)
      return {
        total: sumBy(all, ({ total }) => total),
        filteredTotal: sumBy(all, ({ filteredTotal }) => filteredTotal),
        ...(all.some(({ aggregation }) => aggregation !== undefined) && {
          aggregation: sumBy(all, ({ aggregation = 0 }) => aggregation),
          filteredAggregation: sumBy(all, ({ filteredAggregation = 0 }) => filteredAggregation),
        }),
      }
    },
    tracksOf: (axis: BoardAxis): readonly Track[] => (axis === 'x' ? columns$ : sections$).getValue(),
    /** Takes an empty one out of sight, until it holds something again. */
    hide(axis: BoardAxis, { key }: Track): void {
      hidden$.setValue(new Set([...peek(hidden$), `${axis} ${key}`]))
    },
    /** Shows an order at once; whoever calls saves it. */
    arrange: (axis: BoardAxis, arranged: readonly Track[]): void => arranged$[axis].setValue(arranged),
    /** For whoever types in a card: it stays until they are done, whatever others make of the entry. */
    hold(uuid: string): Stop {
      inUse.set(uuid, undefined)
      return () => {
        const waiting = inUse.get(uuid)
        inUse.delete(uuid)
        if (waiting) hear(waiting)
        goOn()
      }
    },
  }
}
