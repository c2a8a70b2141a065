import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { evaluateSubentryPathsForElement, formatSubentryPath } from './subentry-paths'

type Values = Partial<ListEntry> & Record<string, unknown>
/** Entries by name, their children under `s_references`. Answers with what changed. */
function evaluate(entries: Record<string, Values>, topLevelOrderWasAffected = true) {
  const listEntriesByUuid = new Map(
    Object.entries(entries).map(([uuid, values]) => [uuid, { uuid, listId: 1, sortOrder: 1, ...values } as ListEntry]),
  )
  const changed: Record<string, ListEntry> = {}
  const markListEntryAsUpdated = (entry: ListEntry) => {
    changed[entry.uuid] = entry
  }
  evaluateSubentryPathsForElement({
    listElement: { uuid: 's' },
    listEntriesByUuid,
    markListEntryAsUpdated,
    topLevelOrderWasAffected,
  })
  return changed
}
const archived = { deprecated_at: '2031-03-03T12:00:00.000Z' }
const manyChildren = Object.fromEntries(Array.from({ length: 123 }, (_, index) => [`c${index + 1}`, {}]))

test.each<[string, Parameters<typeof evaluate>, Record<string, Values>]>([
  [
    'children follow their parent',
    [{ a: { id: 57, s_connected: true, s_references: ['b', 'c'] }, b: {}, c: { s_references: ['d'] }, d: {} }],
    {
      a: { s_path: '00000001', s_parents: [], s_sortOrder: 57 },
      b: { s_path: '00000001.00000001', s_parents: ['a'], s_sortOrder: null, s_connected: true },
      c: { s_path: '00000001.00000002' },
      d: { s_path: '00000001.00000002.00000001', s_parents: ['a', 'c'] },
    },
  ],
  [
    'a child that is not there keeps its place',
    [{ a: { s_references: ['b', 'x', 'c'] }, b: {}, c: {} }],
    { c: { s_path: '00000001.00000003' } },
  ],
  [
    'places have eight digits',
    [{ a: { s_references: Object.keys(manyChildren) }, ...manyChildren }],
    { c123: { s_path: '00000001.00000123' } },
  ],
  [
    'roots are ordered by connection, then by hand',
    [
      {
        a: { s_connected: false, s_sortOrder: 1 },
        b: { s_connected: true, s_sortOrder: 9 },
        c: { s_connected: true, s_sortOrder: 0 },
      },
    ],
    { a: { s_path: '00000003' }, b: { s_path: '00000002' }, c: { s_path: '00000001', s_sortOrder: 0 } },
  ],
  [
    'a root that was never numbered stays behind the others',
    [{ a: { s_sortOrder: 1_000_005 }, b: { id: 3 } }],
    { b: { s_path: '00000002', s_sortOrder: 1_000_006 } },
  ],
  ['a branch is archived as a whole', [{ a: { ...archived, s_references: ['b'] }, b: {} }], { b: archived }],
  ['and lives as a whole', [{ a: { s_references: ['b'] }, b: archived }], { b: { deprecated_at: null } }],
  [
    'roots keep what they have where their order is no matter',
    [{ a: { s_path: '00000007', s_references: ['b'] }, b: {} }, false],
    { b: { s_path: '00000007.00000001' } },
  ],
])('%s', (_case, given, expected) => {
  const changed = evaluate(...given)
  expect(changed).toMatchObject(expected)
  // Once worked out it stays so.
  expect(evaluate({ ...given[0], ...(changed as Record<string, Values>) }, given[1])).toEqual({})
})

test('nobody lies below himself or below two parents', () => {
  expect(() =>
    evaluate({ r: { s_references: ['a'] }, a: { s_references: ['b'] }, b: { s_references: ['a'] } }),
  ).toThrow('Cyclic hierarchy detected')
  expect(() => evaluate({ a: { s_references: ['c'] }, b: { s_references: ['c'] }, c: {} })).toThrow(
    'Cyclic hierarchy detected',
  )
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(evaluate({ a: { s_references: ['b'] }, b: { s_references: ['a'] } })).toEqual({})
  expect(warn).toHaveBeenCalledWith('2 entries lie below themselves and in no tree')
})

test.each([
  [null, ''],
  ['00000002.00000010.00000001', '2.10.1'],
])('%s reads as "%s"', (path, text) => expect(formatSubentryPath(path)).toBe(text))
