/*
 * Checks that one failing write among several gathered ones is rejected alone while the others are
 * kept.
 */
import { expect, test } from 'vitest'
import { openDisk } from './testing'
import { makeWriter } from './writer'

test('a change that can not be kept takes none along that was written together with it', async () => {
  const device = openDisk().open()
  await device.takeOver()
  const writer = makeWriter(device)
  const put = (key: string, value: unknown) => writer.write([{ store: 'keyValue', key, value }])
  // All four are asked for before the first job starts, so they go out together. The function
  // can't be cloned, which fails that write, and each is then tried alone.
  const results = await Promise.allSettled([
    put('first', 1),
    put('title', 'Bread'),
    put('film', () => {}),
    put('last', 2),
  ])
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected', 'fulfilled'])
  expect(await Promise.all(['first', 'title', 'film', 'last'].map(device.getValue))).toEqual([1, 'Bread', undefined, 2])
})
