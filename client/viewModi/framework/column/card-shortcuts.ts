/**
 * The keys that lead through a column of cards: they select one card or several, and move the selected one. What else
 * keys do with selected entries is the same in every view.
 */
import { clamp } from 'es-toolkit'
import { allIdOf, peek, type Scope, tavrikIsOnMobile } from '#client/core'
import { type ListSelection, revealOpenEntry } from '#client/lists'
import { focusCard, listenForTabToCard } from '#client/lists/card'
import {
  AMOUNT_AS_MUCH_AS_POSSIBLE,
  AMOUNT_ONE_PAGE,
  type RowSource,
  TavrikShortcutLogic,
  type VirtualScrollerModel,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ColumnRow } from './column-rows'

type Amount = number | typeof AMOUNT_AS_MUCH_AS_POSSIBLE | typeof AMOUNT_ONE_PAGE
type CardStep = 1 | -1
/** Kept free around the selected card, in pixels: the commands for it float above the end of the view. */
const margin = 80

export interface CardShortcuts {
  scopeName: 'groupedEntriesScope' | 'hierarchyViewScope'
  selection: ListSelection
  scroller: VirtualScrollerModel<ColumnRow>
  /** Up from the first card, such as to the line that adds entries. */
  leave(): void
  /** Whether an entry can change places with the next one. A tree moves it in its own way. */
  canReorder?(entry: ListEntry): boolean
  reorder?(entry: ListEntry, way: CardStep): void
  changeDepth?(entry: ListEntry, way: CardStep): void
  /** Opens a branch or folds it. */
  fold?(entry: ListEntry, isOpen: boolean): void
}

/** These lead from the empty line that adds entries into the cards. Shortcuts rest while somebody writes. */
const waysDown: Partial<Record<string, Amount>> = {
  ArrowDown: 1,
  PageDown: AMOUNT_ONE_PAGE,
  End: AMOUNT_AS_MUCH_AS_POSSIBLE,
}

export function listenForCardShortcuts(scope: Scope, given: CardShortcuts): void {
  if (tavrikIsOnMobile) return
  const { scopeName, selection, scroller } = given
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  /** A range has a fixed end and one that moves. */
  let range: { anchor: string; head: string } | undefined
  // Closing an entry takes the selection away. The keys go on from there.
  scope.own(
    scope.service('ApplicationEventBus').on('tavrik-entry-opened', ({ listEntry: { uuid } }) => {
      range = { anchor: uuid, head: uuid }
    }),
  )
  listenForTabToCard(scope, uuid => {
    if (selection.count() === 0) range = { anchor: uuid, head: uuid }
  })

  const rows = () => peek(scroller.rows$)
  const entryAt = (index: number): ListEntry | undefined => {
    const row = rows().at(index)
    return row?.type === 'entry' ? row.entry : undefined
  }
  const findSelected = (): ListEntry | undefined => {
    const row = range && selection.count() === 1 && selection.isSelected(range.head) && scroller.findRow(range.head)
    if (row && row.type === 'entry') return row.entry
    if (selection.count() !== 1) return undefined
    return selectedAmong(rows(), selection)
  }

  const { viewportHeight$ } = scroller.logic
  revealOpenEntry(scope, [scroller.rows$, scroller.measuring.heights$, viewportHeight$], ({ uuid }) => {
    const rowIndex = rows().placeOf(uuid)
    if (rowIndex < 0 || !peek(viewportHeight$)) return false
    void scroller.scrollTo({ rowIndex, minimalMovement: true })
    return true
  })

  function select(direction: CardStep, amount: Amount, isExtending: boolean): void {
    const selected = findSelected()
    // Others select as well: whoever archives an entry goes on with the next one.
    if (selected && selected.uuid !== range?.head) range = { anchor: selected.uuid, head: selected.uuid }
    const isInField = document.activeElement?.closest('textarea') != null
    const last = isExtending || selected || !isInField ? range?.head : undefined
    const from = last === undefined ? -1 : rows().placeOf(last)
    const onePage = Math.max(1, peek(scroller.logic.viewport$).rows.completelyVisible.total)
    const count = amount === AMOUNT_AS_MUCH_AS_POSSIBLE ? rows().length : amount === AMOUNT_ONE_PAGE ? onePage : amount
    const index = findEntry(from, direction, count)
    if (index === undefined) {
      if (direction > 0 || isExtending || amount !== 1) return
      selection.clear()
      range = undefined
      given.leave()
      return
    }
    const entry = entryAt(index) as ListEntry
    const { uuid } = entry
    range = { anchor: (isExtending && range?.anchor) || uuid, head: uuid }
    selection.select(uuidsBetween(rows().placeOf(range.anchor), index))
    ;(document.activeElement as HTMLElement | null)?.closest('textarea')?.blur()
    // An open entry follows.
    if (!isExtending && peek(urls.state$).name === urls.getEntryStateName())
      void urls.goToEntryState({ entryAllId: allIdOf(entry) })
    void scroller.scrollTo({ rowIndex: index, minimalMovement: true, padding: margin }).then(() => {
      if (range?.head === uuid && selection.isSelected(uuid)) focusCard(uuid)
    })
  }
  /** Titles and the like don't count. */
  function findEntry(from: number, way: CardStep, count: number): number | undefined {
    let [left, found] = [count, undefined as number | undefined]
    const last = rows().length - 1
    for (let index = from < 0 && way < 0 ? -1 : from + way; index >= 0 && index <= last && left > 0; index += way) {
      if (!entryAt(index)) continue
      found = index
      left--
    }
    return found
  }
  /** Within its group: behind the next one, or behind the one before the last. */
  function reorder({ listId, uuid }: ListEntry, way: CardStep): void {
    const place = rows().placeOf(uuid)
    const groupAt = (index: number) => {
      const row = rows().at(index)
      return row?.type === 'entry' ? (row.groupId ?? '') : undefined
    }
    const group = groupAt(place)
    if (group === undefined || groupAt(place + way) !== group) return
    const anchor = way > 0 ? place + 1 : place - 2
    const beforeAnchorUuid = groupAt(anchor) === group ? (entryAt(anchor)?.uuid ?? null) : null
    void store.dispatch(store.entry({ listId, uuid }).reorder({ beforeAnchorUuid }))
  }
  const uuidsBetween = (one: number, other: number) => {
    const from = Math.min(one, other)
    const to = Math.max(one, other)
    return Array.from({ length: clamp(to - from + 1, 0, rows().length) }, (_, place) => entryAt(from + place)).flatMap(
      entry => entry?.uuid ?? [],
    )
  }

  TavrikShortcutLogic(scope, {
    accessId: 'cards',
    getScopeName: () => scopeName,
    onShortcut(action, event) {
      const { type } = action
      if (type === 'DEFAULT') return
      event.preventDefault()
      if (type === 'SELECT')
        return select(action.direction as CardStep, action.amount as Amount, action.extend === true)
      const entry = findSelected()
      const way = action.direction as CardStep
      if (!entry) return
      if (type === 'REORDER') {
        if (given.canReorder?.(entry)) reorder(entry, way)
        given.reorder?.(entry, way)
      }
      if (type === 'CHANGE_DEPTH') given.changeDepth?.(entry, way)
      if (type === 'FOLD') given.fold?.(entry, way > 0)
    },
  }).requestExclusiveKeyAccess()

  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const amount = waysDown[event.key]
    const line = (event.target as Element).closest<HTMLTextAreaElement>('.tavrik-add-item-control textarea')
    if (amount === undefined || !line || line.value || !scroller.getElement()?.contains(line)) return
    if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey || event.isComposing) return
    event.preventDefault()
    select(1, amount, false)
  })
}

function selectedAmong(rows: RowSource<ColumnRow>, selection: ListSelection): ListEntry | undefined {
  for (let index = 0; index < rows.length; index++) {
    const row = rows.at(index)
    if (row?.type === 'entry' && selection.isSelected(row.key)) return row.entry
  }
  return undefined
}
