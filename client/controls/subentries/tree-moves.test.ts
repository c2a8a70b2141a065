import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { planIndent, planOutdent } from './indent'
import { findTreePlace } from './subentry-drags'

/** `Whole` holds A with A1, and B with B1 and its B2 below that. */
const keys = subentryKeysOf({ uuid: 'f' })
const entry = (uuid: string, ...parents: string[]): ListEntry => ({
  uuid,
  listId: 1,
  sortOrder: 0,
  ...{ [keys.parents]: parents, [keys.references]: [`first of ${uuid}`] },
})
const whole = entry('Whole')
const children = [
  entry('A', 'Whole'),
  entry('A1', 'Whole', 'A'),
  entry('B', 'Whole'),
  entry('B1', 'Whole', 'B'),
  entry('B2', 'Whole', 'B', 'B1'),
]
const find = (uuid: string) => children.find(child => child.uuid === uuid) as ListEntry

test.each([
  ['deeper', 'B1', planIndent, 'A1'],
  ['deeper', 'A', planIndent, undefined],
  ['up', 'B2', planOutdent, 'B'],
  ['up', 'B1', planOutdent, 'Whole'],
  ['up', 'A', planOutdent, undefined],
] as const)('one level %s, %s', (_where, uuid, plan, parent) => {
  const change = plan(find(uuid), { entry: whole, children, keys })
  expect(change?.parent.uuid).toBe(parent)
  if (parent) expect(change?.references).toEqual([`first of ${parent}`, uuid])
})

test.each([
  ['nothing stands above the first place', 0, 3, undefined, 0],
  ['as deep as wished', 2, 1, 'A1', 1],
  ['at most below the one above', 2, 9, 'A1', 2],
  ['not so high that the one below would change its parent', 4, 0, 'B1', 2],
  ['at the end as high as wished', 5, 0, 'B2', 0],
])('a drop: %s', (_case, index, wished, above, level) => {
  const rows = children.map(child => ({ entry: child, level: (child[keys.parents]?.length ?? 0) - 1 }))
  const place = findTreePlace(rows, index, wished)
  expect([place.above?.uuid, place.level]).toEqual([above, level])
})
