import { expect, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { heldLists } from './held-lists'

test('a list takes no more than the memory does, and goes on with what is there', async () => {
  const { ask, list, field, runtime } = await openList()
  heldLists(runtime.database).rows.mostInList = 1_000_000
  const notes = (length: number) => toValue(`${field('notes').uuid}_text`, 'a'.repeat(length))
  const add = async (length: number) => {
    const entry = { uuid: createUUID(), ...notes(length) }
    const { error } = await ask('POST lists/:listAllId/entries', entry, list)
    return { uuid: entry.uuid, status: error?.statusCode }
  }
  const added = []
  // A text lies there a second time, to be searched.
  for (let count = 0; count < 6; count++) added.push(await add(100_000))
  expect(added.map(({ status }) => status)).toEqual([undefined, undefined, undefined, undefined, 429, 429])
  const first = { ...list, entryAllId: added[0]?.uuid as string }
  const change = async (length: number) =>
    (await ask('PUT lists/:listAllId/entries/:entryAllId', notes(length), first)).error?.statusCode
  expect(await change(300_000)).toBe(429)
  const prepare = vi.spyOn(runtime.database, 'prepare')
  expect(await change(10)).toBeUndefined()
  const counts = prepare.mock.calls.filter(([statement]) => statement.includes('total(octet_length'))
  expect(counts, 'not all is counted for each short change').toEqual([])
  expect((await add(100_000)).status).toBeUndefined()

  // Many short texts are a long one.
  const short = Array.from({ length: 200 }, () => ({ uuid: createUUID() }))
  expect(await ask('POST lists/:listAllId/entries-bulk', short, list)).toHaveLength(200)
  const write = { selectAll: true, listEntryUuids: [], value: 'a'.repeat(4000) }
  const inNotes = { ...list, elementAllId: field('notes').uuid, bulkAction: 'set' }
  const written = ask('PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction', write, inNotes)
  expect((await written).error?.statusCode).toBe(429)
})
