import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { followEntryCounts } from './entry-counts'

test('a folder that stays open counts what colleagues add to its lists and archive there', async () => {
  const { application, store, server } = await openTestPage({ entries: [anEntry('a'), anEntry('b')] })
  const counts$ = followEntryCounts(application.get('PageScope').child('folder'), ObservableValue([1]))
  await expect.poll(() => peek(counts$).get(1)).toBe(2)
  await server.doElsewhere(store.entries({ listId: 1 }).create([anEntry('c'), anEntry('d')] as never))
  await expect.poll(() => peek(counts$).get(1)).toBe(4)
  await server.doElsewhere(store.entry({ listId: 1, uuid: 'a' }).deprecate())
  await expect.poll(() => peek(counts$).get(1)).toBe(3)
})
