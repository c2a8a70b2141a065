/** Stores for tests of reading: one that keeps the lists, one that keeps none, and what each has asked the server. */
import { onTestFinished } from 'vitest'
import type { Collaborators } from '../interfaces'
import type { Disk } from '../storage/testing'
import { openStore } from '../sync/testing'
import { makeTavrikFetch } from '../transport/tavrik-fetch'

export async function openReadingStore({
  url,
  token,
  listIds,
  isKeeping,
  disk,
}: {
  url: string
  token: string
  listIds: readonly number[]
  isKeeping: boolean
  disk?: Disk
}) {
  const asked: string[] = []
  const tavrikFetch = (collaborators: Collaborators) =>
    new Proxy(makeTavrikFetch(collaborators), {
      apply(target, _, given: [string]) {
        asked.push(given[0])
        return Reflect.apply(target, undefined, given)
      },
    })
  const store = await openStore({ url, token, disk, parts: { tavrikFetch } })
  onTestFinished(store.end)
  const { synchronization } = store
  /** Until it has all that the server has now. */
  async function catchUp(): Promise<void> {
    await store.command('syncAllUserResources', undefined)
    await synchronization.whenIdle()
    await synchronization.triggerBackgroundSynchronization()
    await synchronization.whenIdle()
  }
  await catchUp()
  for (const listId of listIds)
    await (isKeeping
      ? synchronization.createListSynchronization({ listId })
      : synchronization.deactivateListSynchronization({ listId }))
  await catchUp()
  return { ...store, asked, catchUp }
}
