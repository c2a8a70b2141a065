import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { anEntry } from '#shared/entries/testing'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { buildGraph, layOut } from '../graph/layout'
import { chooseOrder, countCardsPerRow, previewOf } from './columns'

test.each([
  [400, 2],
  [199, 1],
  [0, 1],
  [370, 2],
  [369, 1],
])('%s pixels have room for %s cards beside each other', (width, count) => expect(countCardsPerRow(width)).toBe(count))

test('a column that is chosen again turns around, another one begins as it likes', () => {
  const date = { key: 'updated', defaultOrderByDirection: 'desc' } as const
  const first = chooseOrder({ key: 'path', direction: 'asc' }, date)
  expect([first, chooseOrder(first, date), chooseOrder(chooseOrder(first, date), date)]).toEqual([
    { key: 'updated', direction: 'desc' },
    { key: 'updated', direction: 'asc' },
    { key: 'updated', direction: 'desc' },
  ])
})

test('a preview ends with the text that makes it long enough', () => {
  const read: string[] = []
  const blocks = ['12345', '67890', 'never read'].map(title => anEntry(title))
  const preview = previewOf(blocks, ({ uuid }) => read[read.push(uuid) - 1] as string, 10)
  expect([preview, read]).toEqual(['12345 67890', ['12345', '67890']])
})

test('the graph joins pages whose blocks refer to each other, and keeps pages apart', () => {
  const keys = notebookKeysOf(findNotebookElements([]))
  const note = (uuid: string, page: string | undefined, ...mentions: string[]): ListEntry =>
    anEntry(uuid, { ...toValue(keys.parents, page ? [page] : []), ...toValue(keys.mentions, mentions) })
  const entries = [
    note('a', undefined),
    note('a1', 'a', 'b1', 'a'),
    note('b', undefined, 'a'),
    note('b1', 'b'),
    note('c', undefined),
  ]
  const graph = buildGraph(entries, keys, new Set())
  expect(graph.links).toEqual([{ from: 'a', to: 'b' }])
  expect(buildGraph(entries, keys, new Set(['c'])).pages).toEqual([{ uuid: 'c', degree: 0 }])
  const places = layOut(graph)
  const far = places.flatMap((one, index) =>
    places.slice(index + 1).map(other => Math.hypot(one.x - other.x, one.y - other.y)),
  )
  expect(Math.min(...far)).toBeGreaterThan(40)
})
