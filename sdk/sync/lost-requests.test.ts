/*
 * Runs a store against a server whose requests can be made to fail, and checks that the device
 * still ends up with what the server has. Each test names the request to cut by its route before
 * the step that should cause it. Then it polls for the result, since the catching up happens in
 * the background.
 */
import { expect, test } from 'vitest'
import { openList } from '../../server/lists/testing'
import { openStore } from './testing'

test('what a lost request would have brought comes soon after, also when nobody noticed that the connection was gone', async () => {
  const { ask, list, listId, url, signInSample, faults } = await openList()
  const store = await openStore({ url, token: signInSample() })
  await expect.poll(() => store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true)
  await store.inMemoryDb.ensureListStateIsLoaded({ listId })
  // A sync still under way here could use up a cut that is meant for the requests following the
  // new entry.
  await store.synchronization.whenIdle()

  // The request that follows the prompt, and the look at all lists after that.
  faults.cutNext('POST lists/:listAllId/entries/sync')
  faults.cutNext('POST multiple-lists/updated-at')
  const { uuid } = await ask('POST lists/:listAllId/entries', {}, list)
  await expect.poll(() => store.inMemoryDb.getData().get('LIST_ENTRY', { listId, uuid })?.uuid).toBe(uuid)
})

test('a new device gets its copies, also when its first question about them is lost', async () => {
  const { listId, url, signInSample, faults } = await openList()
  faults.cutNext('GET users/me/resources-updated-at')
  const store = await openStore({ url, token: signInSample() })
  await expect.poll(() => store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true)
})
