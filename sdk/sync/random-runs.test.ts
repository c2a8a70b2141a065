/*
 * Plays sixty random steps on one list for each of eight seeds: a colleague works over the server
 * while requests break off, the disk fills up, the store restarts and the device makes edits of
 * its own. Afterwards the store gets a few rounds to catch up, and what lies on the disk is
 * compared with what the server answers. The seed fixes which steps are drawn, but not the order
 * in which answers arrive.
 */
import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { makeRandom, type Random } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { openDisk } from '../storage/testing'
import { openStore } from './testing'

/**
 * Leaves out archived entries and sorts by uuid, so that the order in which either side returns
 * them makes no difference.
 */
const liveOnes = (entries: Iterable<ListEntry> = []) =>
  Array.from(entries)
    .filter(({ deprecated_at }) => !deprecated_at)
    .sort((a, b) => (a.uuid < b.uuid ? -1 : 1))

/** Changes the list in one way or another, over the server. */
function makeColleague(
  { ask, list, field, stages }: Awaited<ReturnType<typeof openList>>,
  { below, pick, uuid }: Random,
) {
  // The colleague's own account of the uuids it created. It decides which actions are possible and
  // which entry they are aimed at.
  const [live, archived]: [string[], string[]] = [[], []]
  // Takes a random uuid out of one array, adds it to the other and returns the identifiers for the
  // request. The first array must not be empty, which the length checks in work ensure.
  const move = (from: string[], to: string[]) => {
    const [moved] = from.splice(below(from.length), 1) as [string]
    to.push(moved)
    return { ...list, entryAllId: moved }
  }
  const values = () => ({
    ...toValue(`${field('title').uuid}_text`, `Text ${below(1000)}`),
    ...toValue(`${field('stage').uuid}_categories`, [pick(stages)]),
  })
  const create = () => {
    const entries = Array.from({ length: 1 + below(12) }, () => ({ uuid: uuid(), ...values() }))
    live.push(...entries.map(entry => entry.uuid))
    return ask('POST lists/:listAllId/entries-bulk', entries, list)
  }
  const renameStages = () => {
    const predefinedCategories = field('stage').elementData?.predefinedCategories?.map(category => ({
      ...category,
      name: `Stage ${below(100)}`,
    }))
    return ask(
      'PUT lists/:listAllId/elements/:elementAllId',
      { elementData: { predefinedCategories } },
      { ...list, elementAllId: field('stage').uuid },
    )
  }
  const withLive = [
    () => ask('PUT lists/:listAllId/entries/:entryAllId', values(), { ...list, entryAllId: pick(live) }),
    () => ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, move(live, archived)),
  ]
  // A deleted entry goes into a throwaway array, so no later step picks it again.
  const withArchived = [
    () => ask('PUT lists/:listAllId/deprecated-entries/:entryAllId/restore', move(archived, live)),
    () => ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', move(archived, [])),
  ]
  return {
    live,
    values,
    // Before the first entry was created, only creating and renaming stages can be drawn. The
    // others join as soon as there is an entry for them to work on.
    work: () =>
      pick([create, renameStages, ...(live.length ? withLive : []), ...(archived.length ? withArchived : [])])(),
  }
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'whatever breaks off or breaks down, the copy on the device is what the server has, seed %i',
  async seed => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const random = makeRandom(seed)
    const opened = await openList()
    const { ask, list, listId, faults } = opened
    const colleague = makeColleague(opened, random)
    const disk = openDisk()
    // Each opening uses the same disk, so a restarted store finds what the one before has written.
    // The short pages make a larger bulk of new entries span several of them.
    const open = () => openStore({ url: opened.url, token: opened.signInSample(), disk, pageLength: 5 })
    let store = await open()

    const happenings = [
      () => faults.cutNext('POST multiple-lists/updated-at'),
      () => faults.cutNext('POST lists/:listAllId/entries/sync'),
      () => faults.loseNextAnswer('POST lists/:listAllId/deleted-entries/sync'),
      () => faults.refuseNext('GET lists/:listAllId/elements', 'UNKNOWN_ERROR'),
      () => disk.fill(true),
      () => disk.fill(false),
      async () => {
        store.end()
        // Nobody signs in without any room.
        disk.fill(false)
        store = await open()
      },
      () => store.inMemoryDb.ensureListStateIsLoaded({ listId }),
      () => store.loaders.LIST_ENTRIES?.load?.({ listId }, { filter: null, orderBy: null }),
      () => store.synchronization.triggerListSynchronization({ listId }),
      () => {
        // While the colleague has no live entry there is no uuid to aim at, and the check below
        // leaves the edit out.
        const identifiers = { listId, uuid: random.pick(colleague.live) }
        const edit = {
          action: 'UPDATE_LIST_ENTRY',
          identifiers,
          payload: colleague.values(),
          uuid: random.uuid(),
          failSilently: true,
        } as const
        if (identifiers.uuid) store.optimisticState.dispatch(edit as never).catch(() => {})
      },
      () => new Promise(resolve => setTimeout(resolve, random.below(60))),
    ]
    for (let step = 0; step < 60; step++) {
      // About four in ten steps are happenings, whose failures are swallowed because breaking
      // things is their purpose. A request of the colleague that fails does fail the test.
      if (random.next() < 0.4) await Promise.resolve(random.pick<() => unknown>(happenings)()).catch(() => {})
      else await colleague.work()
    }

    // A disk left full by the last steps would keep the copy from catching up at all.
    disk.fill(false)
    // Each of the other faults happens once.
    for (let attempt = 0; attempt < 5; attempt++) {
      await store.connectionChecker.checkConnection()
      await store.synchronization.ensureSynchronizations({ listIds: [listId], workspaceIds: [] })
      await store.synchronization.triggerBackgroundSynchronization()
      await store.synchronization.whenIdle()
    }
    const expected = liveOnes(await ask('POST lists/:listAllId/entries/filter', { limit: 100_000 }, list))
    store.end()

    // A new store on the same disk, with no connection to the server: what it shows can only come
    // from what was written, not from the memory of the store that has ended.
    const inMemoryDb = makeInMemoryDb({ emitEvent: () => {} }, disk.open())
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true)
    expect(liveOnes(inMemoryDb.getData().get('LIST_ENTRIES', { listId })?.values())).toEqual(expected)
  },
)
