/** Random changes of trees, beside a naive model: an outline, as people see it, of lines with their depths. */
import { expect, test } from 'vitest'
import type { ActionObject } from '#contract/define'
import { makeRandom, type Random } from '../utils/random'
import { archiveEntries, deleteEntries, restoreEntries, undoOfArchiveEntries } from './archive'
import { createEntries, createEntry, createSubentries, createSubentry } from './create'
import { moveInTree, undoOfMoveInTree, undoOfOwnMove } from './move-in-tree'
import { toValue } from './rules'
import { evaluateSubentryPathsForElement, subentryKeysOf } from './subentry-paths'
import { aField, openData, type TestData } from './testing'
import { undosOfUpdateEntry } from './undo-update'
import { updateEntry } from './update'

interface Line {
  uuid: string
  depth: number
}
const keys = subentryKeysOf({ uuid: 'sub' })
const listId = 1

const live = (data: TestData) => [...data.all().values()].filter(entry => !entry.deprecated_at)
const readOutline = (data: TestData): Line[] =>
  live(data)
    .sort((entry, other) => ((entry[keys.path] ?? '') < (other[keys.path] ?? '') ? -1 : 1))
    .map(entry => ({ uuid: entry.uuid, depth: entry[keys.parents]?.length ?? 0 }))

const placeOf = (lines: readonly Line[], uuid: string) => lines.findIndex(line => line.uuid === uuid)
function endOf(lines: readonly Line[], place: number): number {
  let end = place + 1
  while ((lines[end]?.depth ?? -1) > (lines[place]?.depth ?? 0)) end++
  return end
}
const without = (lines: readonly Line[], uuid: string) =>
  lines.toSpliced(placeOf(lines, uuid), endOf(lines, placeOf(lines, uuid)) - placeOf(lines, uuid))

function move(lines: readonly Line[], uuid: string, anchor: string | null, depth: number): Line[] {
  const from = placeOf(lines, uuid)
  const to = endOf(lines, placeOf(lines, uuid))
  const shift = depth - (lines[from]?.depth ?? 0)
  const left = lines.toSpliced(from, to - from)
  let place = anchor === null ? 0 : placeOf(left, anchor) + 1
  while (anchor !== null && (left[place]?.depth ?? -1) > depth) place++
  return left.toSpliced(
    place,
    0,
    ...lines.slice(from, to).map(line => ({ uuid: line.uuid, depth: line.depth + shift })),
  )
}

/** Takes back what was done, as the undo says, on a copy. */
function undo(data: TestData, { action, identifiers, payload }: ActionObject): Line[] {
  const copy = data.copy()
  const given = { ...identifiers, ...(payload as unknown as object) } as never
  if (action === 'UPDATE_PATH_OF_LIST_ENTRY') moveInTree(copy, given)
  else if (action === 'RESTORE_LIST_ENTRIES') restoreEntries(copy, given)
  else throw new Error(`Unexpected: ${action}`)
  return readOutline(copy)
}

/** Does one thing, and answers with the outline that it must give. */
function changeSomething(data: TestData, random: Random, lines: readonly Line[]): Line[] {
  const some = () => random.pick(lines).uuid
  const { uuid } = random.pick(lines)
  const steps: (() => Line[])[] = [
    function moveAnywhere() {
      const others = without(lines, uuid)
      const anchor = others.length && random.next() < 0.9 ? random.pick(others) : null
      const targetDepth = anchor ? random.below(anchor.depth + 2) : 0
      const asked = { listId, uuid, elementAllId: 'sub', beforeAnchorAllId: anchor?.uuid ?? null, targetDepth }
      const way = undoOfMoveInTree(data, asked)
      moveInTree(data, asked)
      expect(undo(data, way as ActionObject)).toEqual(lines)
      return move(lines, uuid, asked.beforeAnchorAllId, targetDepth)
    },
    function createAtTop() {
      const created = random.uuid()
      createEntry(data, { listId, uuid: created, values: {} })
      return [...lines, { uuid: created, depth: 0 }]
    },
    function createBelow() {
      const created = random.uuid()
      const children = data.all().get(uuid)?.[keys.references] ?? []
      // One of them was taken elsewhere by somebody.
      const beforeAnchorUuid = random.pick([undefined, null, 'elsewhere', ...children])
      createSubentry(data, { listId, uuid, listElementUuid: 'sub', beforeAnchorUuid, subentry: { uuid: created } })
      const isLast = beforeAnchorUuid === undefined || beforeAnchorUuid === 'elsewhere'
      const anchor = isLast ? children.at(-1) : beforeAnchorUuid
      const depth = (lines[placeOf(lines, uuid)]?.depth ?? 0) + 1
      return move([...lines, { uuid: created, depth: 0 }], created, anchor ?? uuid, depth)
    },
    function createLines() {
      const least = (lines[placeOf(lines, uuid)]?.depth ?? 0) + 1
      const depths = Array.from({ length: 5 }, (_, index) => (index ? least + random.below(3) : least))
      const wrappers = depths.map(targetDepth => ({ entry: { uuid: random.uuid() }, targetDepth }))
      createSubentries(data, { listId, uuid, listElementUuid: 'sub', subentryWrappers: wrappers })
      // Nobody is deeper than the one before by more than a level.
      const levels: number[] = []
      const created = wrappers.map(({ entry, targetDepth }) => {
        while ((levels.at(-1) ?? 0) >= targetDepth) levels.pop()
        levels.push(targetDepth)
        return { uuid: entry.uuid, depth: least + levels.length - 1 }
      })
      return lines.toSpliced(endOf(lines, placeOf(lines, uuid)), 0, ...created)
    },
    function archive() {
      const listEntryUuids = [uuid, some(), some()]
      const way = undoOfArchiveEntries(data, { listId, listEntryUuids })
      archiveEntries(data, { listId, listEntryUuids })
      expect(undo(data, way as ActionObject)).toEqual(lines)
      if (random.next() < 0.5) deleteEntries(data, { listId, listEntryUuids })
      return listEntryUuids.reduce<readonly Line[]>(
        (left, archived) => (placeOf(left, archived) < 0 ? left : without(left, archived)),
        lines,
      ) as Line[]
    },
    function restoreSome() {
      const archived = [...data.all().values()].filter(entry => entry.deprecated_at)
      const listEntryUuids = archived.filter(() => random.next() < 0.3).map(entry => entry.uuid)
      restoreEntries(data, { listId, listEntryUuids })
      const outline = readOutline(data)
      // Where they stand is checked by what holds for every tree.
      expect(listEntryUuids.every(restored => placeOf(outline, restored) >= 0)).toBe(true)
      return outline
    },
    function adopt() {
      const [child] = without(lines, uuid)
      if (!child || endOf(lines, placeOf(lines, child.uuid)) > placeOf(lines, uuid)) return [...lines]
      const held = data.all().get(uuid)?.[keys.references] ?? []
      if (held.includes(child.uuid)) return [...lines]
      const asked = { listId, uuid, values: toValue(keys.references, [...held, child.uuid]) }
      const [way] = undosOfUpdateEntry(data, asked)
      updateEntry(data, asked)
      expect(undo(data, way as ActionObject)).toEqual(lines)
      const moved = without(lines, child.uuid)
      const depth = (lines[placeOf(lines, uuid)]?.depth ?? 0) + 1
      const block = lines.slice(placeOf(lines, child.uuid), endOf(lines, placeOf(lines, child.uuid)))
      return moved.toSpliced(
        endOf(moved, placeOf(moved, uuid)),
        0,
        ...block.map(line => ({ ...line, depth: line.depth - child.depth + depth })),
      )
    },
  ]
  return random.pick(steps)()
}

/** Whatever entries hold twice must agree. */
function expectSound(data: TestData): void {
  const changed: string[] = []
  const listEntriesByUuid = new Map(live(data).map(entry => [entry.uuid, entry]))
  evaluateSubentryPathsForElement({
    listElement: { uuid: 'sub' },
    listEntriesByUuid,
    topLevelOrderWasAffected: data.all().size < 1000,
    markListEntryAsUpdated: entry =>
      changed.push(`${data.all().get(entry.uuid)?.[keys.path]} should be ${entry[keys.path]}`),
  })
  expect(changed).toEqual([])
  for (const entry of data.all().values()) {
    const copies = (entry[keys.references] ?? [])
      .map(uuid => data.all().get(uuid))
      .map(child => [child?.uuid, child?.displayString, child?.deprecated_at])
    expect(entry[keys.references_sort]?.map(copy => [copy.uuid, copy.displayString, copy.deprecated_at])).toEqual(
      copies,
    )
  }
}

function expectOutlineToHold(data: TestData, random: Random, steps: number): void {
  let expected = readOutline(data)
  for (let count = 0; count < steps; count++) {
    if (expected.length === 0) {
      createEntry(data, { listId, uuid: random.uuid(), values: {} })
      expected = readOutline(data)
    }
    expected = changeSomething(data, random, expected)
    expect(readOutline(data)).toEqual(expected)
    expectSound(data)
  }
}

test.each([1, 2, 3, 1008])('a tree stays what the outline says, seed %i', seed =>
  expectOutlineToHold(openData(), makeRandom(seed), 250),
)

test.each(['on', 'on too', 'off', 'off too'])(
  '%s: one undo takes back that an entry came to a map or left it',
  uuid => {
    const data = openData()
    const places = { on: true, 'on too': true, off: false, 'off too': false }
    for (const [created, isOn] of Object.entries(places))
      createEntry(data, { listId, uuid: created, values: toValue(keys.connected, isOn) })
    const readPlaces = () => readOutline(data).map(line => [line.uuid, data.all().get(line.uuid)?.[keys.connected]])
    const before = readPlaces()
    const connected = !data.all().get(uuid)?.[keys.connected]
    const asked = { listId, uuid, elementAllId: 'sub', beforeAnchorAllId: null, targetDepth: 0, connected }
    const { identifiers, payload } = undoOfOwnMove(data, asked)
    moveInTree(data, asked)
    expect(readPlaces()).not.toEqual(before)
    moveInTree(data, { ...identifiers, ...payload } as typeof asked)
    expect(readPlaces()).toEqual(before)
  },
)

test('a long list keeps its order, too, and only what moves is written', () => {
  const random = makeRandom(5)
  const data = openData()
  createEntries(data, { listId, entries: Array.from({ length: 1100 }, () => ({ uuid: random.uuid() })) })
  expectOutlineToHold(data, random, 60)

  const [top, second, third] = readOutline(data).filter(({ depth }) => depth === 0) as [Line, Line, Line]
  const steps = {
    create: () => createEntry(data, { listId, uuid: random.uuid(), values: {} }),
    archive: () => archiveEntries(data, { listId, listEntryUuids: [top.uuid] }),
    restore: () => restoreEntries(data, { listId, listEntryUuids: [top.uuid] }),

    move: () =>
      moveInTree(data, {
        listId,
        uuid: third.uuid,
        elementAllId: 'sub',
        beforeAnchorAllId: second.uuid,
        targetDepth: 0,
      }),
  }
  for (const [name, step] of Object.entries(steps)) {
    data.countWrites()
    step()
    expect(data.countWrites(), name).toBeLessThan(10)
  }
})

test('entries that are older than the field get their places when the first of them has a child', () => {
  const entries = ['a', 'b'].map((uuid, index) => ({ uuid, listId, id: index + 1, sortOrder: 1 }))
  const data = openData({ entries })
  createSubentry(data, { listId, uuid: 'b', listElementUuid: 'sub', subentry: { uuid: 'c' } })
  expect(readOutline(data).map(({ uuid, depth }) => `${uuid}${depth}`)).toEqual(['a0', 'b0', 'c1'])
})

test('where people read the places as numbers there are no gaps, however long the list', () => {
  const data = openData({ elements: [aField('Subentries', 'sub', { elementData: { showPath: true } })] })
  createEntries(data, { listId, entries: Array.from({ length: 1010 }, (_, index) => ({ uuid: `${index}` })) })
  archiveEntries(data, { listId, listEntryUuids: ['0', '5'] })
  expect(data.all().get('1009')).toMatchObject({ sub_path: '00001008' })
})

test('a tree has 100 levels at most', () => {
  const add = (count: number) => () => {
    const data = openData()
    createEntry(data, { listId, uuid: 'top', values: {} })
    const subentryWrappers = Array.from({ length: count }, (_, index) => ({
      entry: { uuid: `below ${index}` },
      targetDepth: index + 1,
    }))
    return createSubentries(data, { listId, uuid: 'top', listElementUuid: 'sub', subentryWrappers })
  }
  expect(add(99)).not.toThrow()
  expect(add(100)).toThrow('100 levels')
})
