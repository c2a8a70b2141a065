import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { writeSegment } from '#shared/entries/subentry-paths'
import { SubentriesLogic, type SubentriesLogicConfig } from './subentries-logic'

const element = { uuid: 'tree' } as ListElement

/** `entry('2.1')`: the first child of the second one. */
function entry(path: string, children = 0): ListEntry {
  const places = path.split('.').map(Number)
  const parents = places.slice(1).map((_, index) => places.slice(0, index + 1).join('.'))
  return {
    uuid: path,
    tree_path: places.map(writeSegment).join('.'),
    tree_parents: parents,
    tree_references: Array.from({ length: children }, (_, index) => `${path}.${index + 1}`),
  } as unknown as ListEntry
}

const one = entry('1')
const two = entry('2', 2)
const child = entry('2.1', 1)
const grandchild = entry('2.1.1')
const secondChild = entry('2.2')
const three = entry('3')
const all = [one, two, child, grandchild, secondChild, three]

function open(options: Partial<SubentriesLogicConfig> = {}) {
  const logic = SubentriesLogic({
    filteredEntries$: ObservableValue(all),
    subentriesElement$: ObservableValue(element),
    ...options,
  })
  const drag = logic.dragAndDropHooks
  /** The least, the chosen and the greatest depth. */
  const depths = () => [logic.getMinTargetDepth(), logic.getTargetDepth(), logic.getMaxTargetDepth()]
  return { logic, drag, depths }
}

describe('how deep an entry may land', () => {
  test.each<[string, ListEntry, ListEntry | undefined, ListEntry | undefined, [number, number]]>([
    ['above the first row', three, undefined, one, [0, 0]],
    ['below the last row', one, three, undefined, [0, 1]],
    ['between two of the same depth', three, one, two, [0, 1]],
    ['between an entry and its first child', three, two, child, [1, 1]],
    ['behind a branch, as deep as it goes', one, grandchild, secondChild, [1, 3]],
    ['between the branch and the next root', one, secondChild, three, [0, 2]],
    ['a child at its own place, below its parent', secondChild, two, child, [1, 1]],
  ])('%s', (_case, dragged, previous, next, limits) => {
    const { logic, drag } = open()
    drag.dragStart({ draggedEntry: dragged, x: 0 })
    drag.dragMoveBetween({ previousEntry: previous, nextEntry: next })
    expect([logic.getMinTargetDepth(), logic.getMaxTargetDepth()]).toEqual(limits)
  })

  test.each([
    ['half a level forwards', 'ltr', 12.5, 1],
    ['half a level back', 'ltr', -12.5, 0],
    ['from right to left', 'rtl', -25, 1],
    ['farther than it may', 'ltr', 500, 1],
  ] as const)('the pointer chooses: %s', (_case, direction, movedBy, depth) => {
    const { logic, drag } = open({ directionOfWriting$: ObservableValue(direction) })
    drag.dragStart({ draggedEntry: three, x: 100 })
    drag.dragMoveBetween({ previousEntry: one, nextEntry: two })
    drag.dragMoveAlong(100 + movedBy)
    expect([logic.getTargetDepth(), logic.getInsetForEntry({ listEntry: three })]).toEqual([depth, `${depth * 25}px`])
    drag.dragMoveInvalidTarget()
    expect(logic.getTargetDepth()).toBeNull()
  })

  test('counts from the entry whose branch is shown, and nothing lands beside it', () => {
    const below = open({ parentEntry$: ObservableValue(two) })
    expect(below.logic.getVisualDepthForListEntry({ listEntry: child })).toBe(0)
    const { logic, drag } = open({
      parentEntry$: ObservableValue(two),
      parentEntryIsTheFirstRenderedEntry$: ObservableValue(true),
    })
    expect(logic.getVisualDepthForListEntry({ listEntry: child })).toBe(1)
    drag.dragStart({ draggedEntry: secondChild, x: 0 })
    drag.dragMoveBetween({ previousEntry: grandchild })
    drag.dragMoveAlong(-200)
    expect([logic.getTargetDepth(), logic.visualDepthToActualDepth(1)]).toEqual([1, 1])
  })
})

test('folding hides all that lies below, also under an open branch', () => {
  const { logic } = open()
  logic.collapseEntry('2')
  expect(logic.rejectEntriesWithCollapsedParents(all).map(({ uuid }) => uuid)).toEqual(['1', '2', '3'])
  logic.collapseAllEntries()
  expect(all.filter(({ uuid }) => logic.isEntryCollapsed(uuid))).toEqual([two, child])
  expect([logic.shouldShowSubentriesToggle(two), logic.shouldShowSubentriesToggle(one)]).toEqual([true, false])
})

test('what lies deeper than there is room is drawn at the last level, and says how much deeper', () => {
  const { logic } = open({ availableWidth$: ObservableValue(100) })
  const deep = entry('2.1.1.1')
  expect(logic.getInsetForEntry({ listEntry: deep })).toBe('25px')
  expect(logic.getTitleForMaxVisualDepthExceededIndictor({ listEntry: deep })).toBe('+2')
})

describe('while an entry is dragged', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    return () => vi.useRealTimers()
  })

  test.each([
    ['an open branch is folded, and opens again', [], []],
    ['a folded one stays folded', ['2'], ['2']],
  ])('%s', (_case, before, after) => {
    const collapsedEntryUuids$ = ObservableValue<readonly string[]>(before)
    const { logic, drag } = open({ collapsedEntryUuids$ })
    drag.dragStart({ draggedEntry: two, x: 0 })
    expect(logic.isEntryCollapsed('2')).toBe(true)
    drag.dragEnd()
    expect(peek(collapsedEntryUuids$)).toEqual(after)
  })

  test('a folded branch opens after a pause over it, unless the pointer goes back before', () => {
    const { logic, drag } = open({ collapsedEntryUuids$: ObservableValue<readonly string[]>(['2']) })
    drag.dragStart({ draggedEntry: three, x: 0 })
    drag.dragMoveBetween({ previousEntry: two })
    drag.dragMoveAlong(25)
    vi.advanceTimersByTime(700)
    expect([logic.isAutoToggleActiveForEntry('2'), logic.getAutoToggleProgress() > 0.9]).toEqual([true, true])
    drag.dragMoveAlong(0)
    vi.advanceTimersByTime(700)
    expect([logic.isEntryCollapsed('2'), logic.getAutoToggleProgress()]).toEqual([true, 0])
    drag.dragMoveAlong(25)
    drag.dragMoveAlong(26)
    vi.advanceTimersByTime(750)
    expect(logic.isEntryCollapsed('2')).toBe(false)
  })
})
