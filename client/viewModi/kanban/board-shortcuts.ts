/**
 * The keys that lead through a board: they select cards, cell after cell, and move the selected one. The line that adds
 * entries is a stop of its own, behind the last card of its cell.
 */
import { clamp } from 'es-toolkit'
import { carryOut, peek, type Scope, tavrikIsOnMobile } from '#client/core'
import { revealOpenEntry } from '#client/lists'
import { focusCard, listenForTabToCard } from '#client/lists/card'
import { AMOUNT_AS_MUCH_AS_POSSIBLE, AMOUNT_ONE_PAGE, TavrikShortcutLogic } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { BoardCell } from './board/board-cell'
import type { Kanban } from './kanban-controller'

type Amount = number | typeof AMOUNT_AS_MUCH_AS_POSSIBLE | typeof AMOUNT_ONE_PAGE
type BoardStep = -1 | 0 | 1

/** Among so many cards of a column the open one is looked for. */
const maxSearched = 1000

interface BoardPlace {
  cell: BoardCell
  /** As many as the cell has entries: the line that adds some. */
  index: number
}

export interface BoardKeys {
  /** An arrow in the empty line that adds entries to this cell. */
  leaveAddLine(cell: BoardCell, event: KeyboardEvent): void
}

const arrows: Partial<Record<string, [x: BoardStep, y: BoardStep]>> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
}

export function listenForBoardKeys(scope: Scope, kanban: Kanban): BoardKeys {
  const { board, context, stateOf, showCell } = kanban
  const { selection, commands, rights } = context
  const { globals } = scope.service('TavrikRouter')
  /** The entry that was selected last, and the one at which a range began. */
  let [head, pivot] = [undefined, undefined] as (string | undefined)[]
  // Closing an entry takes the selection away. The keys go on from there.
  scope.own(
    scope.service('ApplicationEventBus').on('tavrik-entry-opened', ({ listEntry }) => {
      head = listEntry.uuid
    }),
  )
  listenForTabToCard(scope, uuid => {
    if (selection.count() === 0) head = uuid
  })
  // Shown once the board knows its own size.
  const { viewportWidth$ } = kanban.layout.viewport
  revealOpenEntry(scope, [viewportWidth$], entry => {
    if (!peek(viewportWidth$)) return false
    carryOut(reveal(entry))
    return true
  })
  let isRunning = false

  /** One at a time: a key that comes before the last one has found its entry is dropped. */
  async function run(action: () => Promise<void> | undefined): Promise<void> {
    if (isRunning) return
    isRunning = true
    try {
      await action()
    } catch (error) {
      console.error('A key on the board came to nothing', error)
    } finally {
      isRunning = false
    }
  }

  const totalOf = (cell: BoardCell) => peek(cell.total$)
  function findSelected(): string | undefined {
    if (selection.areAllSelected()) return undefined
    if (head !== undefined && selection.isSelected(head)) return head
    if (selection.count() === 0) return undefined
    for (const cell of board.openCells())
      for (const { entries } of peek(cell.entries$).stretches)
        for (const { uuid } of entries) if (selection.isSelected(uuid)) return uuid
    return undefined
  }
  function placeOf(uuid: string | undefined): BoardPlace | undefined {
    const cell = uuid === undefined ? undefined : board.findCell(uuid)
    return cell && { cell, index: peek(cell.entries$).placeOf(uuid as string) }
  }
  /** Undefined at the edge of the board. */
  function beside({ column, section }: BoardCell, x: number, y: number): BoardCell | undefined {
    const columns = peek(board.columns$)
    const sections = peek(board.sections$)
    const columnIndex = columns.findIndex(({ key }) => key === column.key)
    const sectionIndex = sections.findIndex(({ key }) => key === section.key)
    const nextColumn = columns[clamp(columnIndex + x, 0, columns.length - 1)]
    const nextSection = sections[clamp(sectionIndex + y, 0, sections.length - 1)]
    if (!nextColumn || !nextSection || (nextColumn.key === column.key && nextSection.key === section.key))
      return undefined
    return board.cellAt(nextColumn, nextSection)
  }
  const stepsOf = (cell: BoardCell, amount: Amount): number => {
    if (amount === AMOUNT_AS_MUCH_AS_POSSIBLE) return totalOf(cell)
    if (amount === AMOUNT_ONE_PAGE)
      return Math.max(1, peek(stateOf(cell).scroller.logic.viewport$).rows.partiallyVisible.total - 1)
    return amount
  }

  const show = (cell: BoardCell, index: number, uuid: string | undefined) => {
    void showCell(cell)
    void stateOf(cell)
      .scroller.scrollTo({ rowIndex: Math.max(0, index), minimalMovement: true, padding: 8 })
      .then(() => {
        if (uuid !== undefined && uuid === head && selection.isSelected(uuid)) focusCard(uuid)
      })
  }
  async function reveal(entry: ListEntry): Promise<void> {
    const cell = board.findCell(entry.uuid) ?? board.cellOf(entry)
    const loaded = peek(cell.entries$).placeOf(entry.uuid)
    const count = Math.min(totalOf(cell), maxSearched)
    const index =
      loaded < 0 && count > 0
        ? (await cell.loadBetween(0, count - 1)).findIndex(({ uuid }) => uuid === entry.uuid)
        : loaded
    if (index < 0) return
    await showCell(cell)
    await stateOf(cell).scroller.scrollTo({ rowIndex: index, minimalMovement: true, padding: 8 })
  }
  const leaveField = () => (document.activeElement as HTMLElement | null)?.closest('textarea')?.blur()
  async function selectAt(cell: BoardCell, index: number): Promise<void> {
    const [entry] = await cell.loadBetween(index, index)
    if (!entry) return
    leaveField()
    selection.select([entry.uuid])
    head = entry.uuid
    show(cell, index, entry.uuid)
    // An open entry follows.
    if (globals.current.name?.includes('entry')) commands.openEntry?.(entry)
  }
  function selectAddLine(cell: BoardCell): void {
    selection.clear()
    kanban.openAddLine(cell, 'bottom')
  }
  const hasAddLine = (cell: BoardCell) => kanban.canAddTo(cell) && !kanban.usesDialogForNewEntries()
  const isStop = (cell: BoardCell) => hasAddLine(cell) || totalOf(cell) > 0
  async function enter(cell: BoardCell | undefined, at: 'top' | 'add'): Promise<void> {
    if (!cell) return
    if (hasAddLine(cell) && (at === 'add' || totalOf(cell) === 0)) selectAddLine(cell)
    else if (totalOf(cell) > 0) await selectAt(cell, at === 'add' ? totalOf(cell) - 1 : 0)
  }
  /** Whoever can't add entries has nothing to stop at in an empty cell. */
  function findStop(from: BoardCell, x: number, y: number): BoardCell | undefined {
    let cell = beside(from, x, y)
    while (cell && !isStop(cell)) cell = beside(cell, Math.sign(x), Math.sign(y))
    return cell
  }
  const firstStop = (): BoardCell | undefined => {
    for (const section of peek(board.sections$))
      for (const column of peek(board.columns$)) {
        const cell = board.cellAt(column, section)
        if (isStop(cell)) return cell
      }
    return undefined
  }

  async function select(
    from: BoardPlace | undefined,
    way: BoardStep,
    amount: Amount,
    isExtending: boolean,
  ): Promise<void> {
    if (!from) return enter(firstStop(), 'top')
    const { cell, index } = from
    const total = totalOf(cell)
    const wanted = index + way * stepsOf(cell, amount)
    const next = clamp(wanted, 0, Math.max(0, total - 1))
    if (!isExtending) {
      pivot = undefined
      if (typeof amount === 'number' && next !== wanted) {
        if (way < 0) return enter(findStop(cell, 0, -1), 'add')
        return index < total && hasAddLine(cell) ? enter(cell, 'add') : enter(findStop(cell, 0, 1), 'top')
      }
      return selectAt(cell, next)
    }
    if (placeOf(pivot)?.cell !== cell) pivot = head
    const anchor = placeOf(pivot)?.index ?? index
    const first = Math.min(anchor, next)
    const last = Math.max(anchor, next)
    const entries = await cell.loadBetween(first, last)
    selection.select(entries.map(({ uuid }) => uuid))
    head = (next === first ? entries[0] : entries.at(-1))?.uuid
    show(cell, next, head)
  }

  async function reorder(x: BoardStep, y: BoardStep, amount: Amount): Promise<void> {
    const uuid = selection.count() === 1 ? findSelected() : undefined
    const from = placeOf(uuid)
    const entry = from && peek(from.cell.entries$).at(from.index)
    if (!from || !entry || !peek(rights.canEdit$)) return
    const { cell, index } = from
    const total = totalOf(cell)
    const wanted = index + y * stepsOf(cell, amount)
    const next = clamp(wanted, 0, total - 1)
    const crosses = next !== wanted && typeof amount === 'number'
    const target = peek(kanban.isWorkedOut$) ? undefined : beside(cell, x, crosses ? y : 0)
    const anchorAt = async (place: BoardCell, anchor: number): Promise<ListEntry | undefined> =>
      anchor < 0 ? undefined : (await place.loadBetween(anchor, anchor))[0]
    const isOrdered = peek(kanban.orderBy$) !== null
    if (target) {
      const anchor = crosses && y < 0 && !isOrdered ? await anchorAt(target, totalOf(target) - 1) : undefined
      await kanban.moveEntry(entry, target, anchor?.uuid ?? null)
    } else if (next !== index && !isOrdered) {
      const anchor = await anchorAt(cell, y > 0 ? next : next - 1)
      await kanban.moveEntry(entry, cell, anchor?.uuid ?? null)
    } else return
    head = entry.uuid
    // By then the board has it at its new place.
    scope.after(0, () => {
      const place = placeOf(entry.uuid)
      if (place) show(place.cell, place.index, entry.uuid)
    })
  }

  if (!tavrikIsOnMobile)
    TavrikShortcutLogic(scope, {
      accessId: 'kanban-shortcut-scope',
      getScopeName: () => 'kanbanViewScope',
      onShortcut(action, event) {
        if (action.type === 'DEFAULT') return
        event.preventDefault()
        const { amount, extend, direction, directionX, directionY } = action as unknown as {
          amount: Amount
          extend?: boolean
          direction: BoardStep
          directionX: BoardStep
          directionY: BoardStep
        }
        const from = () => placeOf(selection.count() === 0 ? head : findSelected())
        if (action.type === 'SELECT') void run(() => select(from(), direction, amount, extend === true))
        if (action.type === 'REORDER') void run(() => reorder(directionX, directionY, amount))
        if (action.type === 'SELECT_SECTION')
          void run(() => {
            const place = from()
            return enter(place ? findStop(place.cell, directionX * (amount as number), 0) : firstStop(), 'top')
          })
      },
    }).requestExclusiveKeyAccess()

  return {
    leaveAddLine(cell, event) {
      const [x, y] = arrows[event.key] ?? []
      if (x === undefined || y === undefined || event.altKey || event.ctrlKey || event.metaKey) return
      event.preventDefault()
      event.stopPropagation()
      void run(() => (x ? enter(beside(cell, x, 0), 'add') : select({ cell, index: totalOf(cell) }, y, 1, false)))
    },
  }
}
