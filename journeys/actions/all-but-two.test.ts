/*
 * Archives nearly all entries of a large list with a single action, then undoes and redoes it, the
 * second time without waiting for the server to finish. After each settled state the server and
 * the device must agree on which entries are live. Comparing `updated_at` with a snapshot also
 * shows entries that were written without need.
 */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openDevice } from './device'
import { entriesOn } from './entries.cases'
import { openWorld } from './world'

test('archiving 4,998 of 5,000 selected entries, undone and done again, touches exactly those', async () => {
  const world = await openWorld()
  const { act, ask, workspaceId } = world
  // Without subentries, whose numbers follow from those of their neighbours.
  const listId = (await act('CREATE_LIST', {}, { workspaceId, name: 'Receipts' })).id
  const list = { listAllId: listId }
  const uuids = Array.from({ length: 5001 }, createUUID)
  // Of the 5,001 uuids the first is archived beforehand and the next two are spared, which leaves
  // 4,998 for the action.
  const [former, ...spared] = uuids.slice(0, 3) as [string, string, string]
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: uuids.map(uuid => ({ uuid })) })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: former }, {})
  const device = await openDevice(world)
  // The limit lies above 5,001 and archived entries are included, so every entry comes back and
  // can be compared.
  const onServer = () => ask('POST lists/:listAllId/entries/filter', { limit: 10_000, allowDeprecated: true }, list)
  const liveOf = (entries: { uuid: string; deprecated_at?: string | null }[]) =>
    entries.flatMap(({ uuid, deprecated_at }) => (deprecated_at ? [] : uuid)).sort()
  const before = new Map((await onServer()).map(entry => [entry.uuid, entry.updated_at]))

  async function expectLive(live: string[]): Promise<void> {
    await device.whenSent()
    const entries = await onServer()
    expect(liveOf(entries)).toEqual(live.toSorted())
    // Exactly three entries may still have their old time. The others must differ even after an
    // undo, which writes them again.
    expect(entries.flatMap(({ uuid, updated_at }) => (updated_at === before.get(uuid) ? uuid : [])).sort()).toEqual(
      [former, ...spared].sort(),
    )
    await expect.poll(() => liveOf(entriesOn(device, listId))).toEqual(live.toSorted())
  }

  // With `shouldDeleteAll` the uuids name the entries to keep, not those to archive.
  const archived = device.dispatch({
    action: 'DEPRECATE_LIST_ENTRIES',
    identifiers: { listId },
    payload: { listEntryUuids: spared, shouldDeleteAll: true },
  })
  await archived.answer
  await expectLive(spared)
  // Reverting yields the uuid of the action that did it, and passing that on reverts the revert.
  // So undo and redo are the same call.
  const revert = async (uuid: string) =>
    (await device.optimisticState.revertAction({ uuid })).addToTargetStack[0] as string
  const undone = await revert(archived.uuid)
  // All but the first: the undo must not revive the entry that was archived before.
  await expectLive(uuids.slice(1))

  // Taken back while the server is still at it, before the device shows anything of it.
  const redone = await revert(undone)
  // Waits until a request is under way, so that the next revert meets an action already sent and
  // not one still waiting in the queue.
  await expect.poll(() => device.optimisticState.getQueue().some(({ wasSent }) => wasSent)).toBe(true)
  const undoneAgain = await revert(redone)
  await expectLive(uuids.slice(1))
  await revert(undoneAgain)
  await expectLive(spared)
})
