/** The manual order of a list. A move can take an entry to another column and row of a board at the same time. */
import { pick } from 'es-toolkit'
import { type Base, baseOf } from '#contract/base'
import type { ActionObject, PayloadOf } from '#contract/define'
import { type EntryValues, type ListEntry, sortOrderOf } from '#contract/entries'
import { TavrikError } from '../errors/errors'
import { listEntryReorderConfig } from '../formats/entries'
import { compareHeld } from '../sorting/held-order'
import { noteLeftAlone } from '../utils/left-alone'
import { hasLeftPlace, type Neighbours } from '../utils/row'
import type { EntryData, EntryStep } from './data'
import { findEntry, getEntry, type ListRules, readRules, typeNameOf, writeEntry } from './rules'
import { makeOrderBehind, type SortableRow } from './sort-order'
import { baseOfUndo, undosOfSubtasks } from './undo-update'
import { changeValues, keepWorkOfOthers } from './update'

interface Move extends PayloadOf<'REORDER_LIST_ENTRY'> {
  listId: number
  uuid: string
}

export const compareOrder = (entry: ListEntry, other: ListEntry) =>
  sortOrderOf(entry) - sortOrderOf(other) || compareHeld(entry, other)

function* findNeighbours(data: EntryData, { listId, uuid }: Pick<Move, 'listId' | 'uuid'>) {
  for (const entry of data.entries(listId)?.values() ?? []) if (entry.uuid !== uuid && !entry.deprecated_at) yield entry
}

const rowOf = (step: EntryStep, move: Move): SortableRow => ({
  neighbours: () => findNeighbours(step, move),
  orderOf: sortOrderOf,
  compare: compareOrder,
  write: (entry, sortOrder) => void writeEntry(step, entry, { sortOrder }),
  step: listEntryReorderConfig.step,
})

function valueKeyOf({ elements }: ListRules, elementId: number) {
  const element = elements.find(({ id }) => id === elementId)
  if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const type = typeNameOf(element)
  if (type === 'Categories') return `${element.uuid}_categories` as const
  if (type === 'Persons') return `${element.uuid}_persons` as const
  throw new TavrikError('API_VALIDATION_FAILED', `Field type not supported. ${element.elementcategory}`)
}

/** Of the columns into which it leads. */
export function readValues(
  rules: ListRules,
  { elementIdX, elementIdY, valuesX, valuesY }: PayloadOf<'REORDER_LIST_ENTRY'>,
): EntryValues {
  const values: EntryValues = {}
  if (elementIdX != null) values[valueKeyOf(rules, elementIdX)] = valuesX as number[]
  if (elementIdY != null) values[valueKeyOf(rules, elementIdY)] = valuesY as number[]
  return values
}

/** One that somebody has deleted meanwhile still says where. */
function findAnchor(data: EntryData, { listId, anchorSortOrder }: Move, uuid: string): ListEntry | undefined {
  const held = findEntry(data, listId, uuid)
  return held ?? (anchorSortOrder === undefined ? undefined : { uuid, listId, sortOrder: anchorSortOrder })
}

/** Under its former name only an undo said what its person had made of the values. */
export function baseOfMove(move: Partial<Move>): Base<EntryValues> {
  const base = baseOf<EntryValues>(move)
  return base.values && !move.base ? { undoes: 'step', ...base } : base
}

function isMovedByOthers(data: EntryData, entry: ListEntry, move: Partial<Move>): boolean {
  const { place } = baseOf<{ place?: Neighbours<string> }>(move).values ?? {}
  if (!place || entry.updated_by === data.user?.id) return false
  const find = (uuid: string | null | undefined) => findEntry(data, entry.listId, uuid ?? undefined)
  const isMoved = hasLeftPlace(entry, [find(place[0]), find(place[1])], compareOrder)
  if (isMoved && !isRightBehindAnchor(data, entry, move)) noteLeftAlone(pick(entry, ['listId', 'uuid']))
  return isMoved
}

export function reorderEntry(step: EntryStep, move: Move): ListEntry {
  const { listId, uuid, beforeAnchorUuid, shouldBeLastInGroup } = move
  const base = baseOfMove(move)
  const rules = readRules(step, listId, base)
  const entry = getEntry(step, listId, uuid)
  const moved = readValues(rules, move)
  // Whoever chooses a column chooses it as a whole.
  const values = base.undoes ? keepWorkOfOthers(rules, entry, moved, base) : moved
  const isLeftAlone = Object.keys(values).length < Object.keys(moved).length || isMovedByOthers(step, entry, move)
  const anchor = beforeAnchorUuid ? findAnchor(step, move, beforeAnchorUuid) : undefined
  // Behind an entry of which nothing is known any more it stays where it is, but for its column.
  const isPlaceLost = beforeAnchorUuid && !anchor
  const makeOrder = () => makeOrderBehind(rowOf(step, move), anchor, shouldBeLastInGroup ? 'last' : 'first')
  changeValues(step, rules, entry, values, {
    sortOrder: isLeftAlone ? entry.sortOrder : (move.sortOrder ?? (isPlaceLost ? entry.sortOrder : makeOrder())),
  })
  return getEntry(step, listId, uuid)
}

/** Behind which entry, and where that one stands in case that it is deleted before the move arrives. */
export const behind = (
  anchor: ListEntry | undefined,
): Pick<PayloadOf<'REORDER_LIST_ENTRY'>, 'beforeAnchorUuid' | 'anchorSortOrder'> =>
  anchor ? { beforeAnchorUuid: anchor.uuid, anchorSortOrder: sortOrderOf(anchor) } : { beforeAnchorUuid: null }

const isBehind = (other: ListEntry, place: ListEntry) => compareOrder(other, place) > 0
function findBefore(data: EntryData, entry: ListEntry): ListEntry | undefined {
  let before: ListEntry | undefined
  for (const other of findNeighbours(data, entry))
    if (isBehind(entry, other) && (!before || isBehind(other, before))) before = other
  return before
}

/** Whether such a move has put the entry where it was to stand. Of an anchor that is gone nobody can tell. */
function isRightBehindAnchor(data: EntryData, entry: ListEntry, { beforeAnchorUuid }: Partial<Move>): boolean {
  const anchor = findEntry(data, entry.listId, beforeAnchorUuid ?? undefined)
  if (beforeAnchorUuid === undefined || (beforeAnchorUuid && (!anchor || anchor.deprecated_at))) return true
  return findBefore(data, entry)?.uuid === anchor?.uuid
}

const withPlace = (base: Base<EntryValues>, place: Neighbours<string>): Base => ({
  ...base,
  values: { ...base.values, place },
})

export function undoOfReorderEntry(data: EntryData, move: Move): ActionObject<'REORDER_LIST_ENTRY'> {
  const { listId, uuid, elementIdX, elementIdY, sortOrder } = move
  const rules = readRules(data, listId)
  const entry = getEntry(data, listId, uuid)
  const before = findBefore(data, entry)
  const anchor = move.beforeAnchorUuid ? findAnchor(data, move, move.beforeAnchorUuid) : undefined
  let next: ListEntry | undefined
  for (const other of findNeighbours(data, { listId, uuid }))
    if ((!anchor || isBehind(other, anchor)) && (!next || isBehind(next, other))) next = other
  // Among entries of other lists its neighbours say nothing.
  const hasNeighbours = sortOrder === undefined && !move.shouldBeLastInGroup
  const place: Neighbours<string> = hasNeighbours ? [anchor?.uuid ?? null, next?.uuid ?? null] : [null, null]
  const given = readValues(rules, move)
  const valuesOf = (elementId: number | null | undefined) =>
    elementId == null ? null : (entry[valueKeyOf(rules, elementId)] ?? [])
  return {
    action: 'REORDER_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: {
      ...(sortOrder === undefined ? behind(before) : { sortOrder: sortOrderOf(entry) }),
      elementIdX,
      elementIdY,
      valuesX: valuesOf(elementIdX),
      valuesY: valuesOf(elementIdY),
      base: withPlace(baseOfUndo(data, rules, entry, given), place),
    },
  }
}

/** Also for the subtasks that were ticked with it. */
export const undosOfReorderEntry = (data: EntryData, move: Move) => {
  const rules = readRules(data, move.listId, baseOfMove(move))
  const entry = getEntry(data, move.listId, move.uuid)
  return [undoOfReorderEntry(data, move), ...undosOfSubtasks(data, rules, entry, readValues(rules, move))]
}
