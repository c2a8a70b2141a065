import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import { openStore } from '../sync/testing'

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000 })
type Load = (identifiers: object, params?: object) => Promise<never>

/** A list of some entries, one of them archived, and a store that keeps it on the device. */
async function openLoaders() {
  const opened = await openList()
  const { ask, list, listId, field, stages, url, signInSample } = opened
  const entries = ['Pears', 'apples', 'Äpfel', 'Plums', 'Cherries', 'apples', ''].map((title, index) => ({
    uuid: createUUID(),
    ...toValue(`${field('title').uuid}_text`, title),
    ...toValue(`${field('stage').uuid}_categories`, [stages[index % 3] as number]),
  }))
  const uuids = entries.map(({ uuid }) => uuid) as [string, string, string, string, string]
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  await ask(
    'PUT lists/:listAllId/entries/:entryAllId/sort',
    { beforeAnchorUuid: null },
    { ...list, entryAllId: uuids[4] },
  )

  const store = await openStore({ url, token: signInSample() })
  await soon(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  await store.inMemoryDb.ensureListStateIsLoaded({ listId })
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: uuids[3] })
  await soon(() =>
    expect(store.inMemoryDb.getData().get('LIST_ENTRY', { listId, uuid: uuids[3] })?.deprecated_at).toBeTruthy(),
  )
  await store.synchronization.whenIdle()
  return { ...opened, store, uuids, load: store.loaders as unknown as Record<string, Record<string, Load>> }
}

test('a list that is kept on the device answers as the server does, and goes on without it', async () => {
  const { ask, list, listId, field, stages, faults, load, uuids } = await openLoaders()
  const title = field('title').id
  const stage = field('stage').id
  const isOpen = { AND: { TERMS: [{ elementId: stage, filterCategories: [stages[0]], modus: 'contains' }] } }
  const questions = [
    {},
    { orderBy: [{ column: 'sortOrder', direction: 'desc' }] },
    { orderBy: [{ elementId: title, direction: 'asc' }], skip: 1, limit: 3 },
    { orderBy: { elementId: title, direction: 'desc' } },
    { orderBy: [{ elementId: stage, direction: 'asc' }], excludeListEntryUUIDs: [uuids[0]] },
    { filter: isOpen },
  ]
  const answers = await Promise.all(
    questions.map(question => ask('POST lists/:listAllId/entries/filter', question, list)),
  )
  const counted = await ask('POST lists/:listAllId/entries/filter/total', { filter: isOpen }, list)
  const found = await ask('GET lists/:listAllId/entries/search', { ...list, query: 'APP', elementId: title as number })
  const elements = await ask('GET lists/:listAllId/elements', list)

  faults.cut(true)
  const entries = load.LIST_ENTRIES as Record<'load' | 'count' | 'search', Load>
  for (const [index, question] of questions.entries())
    expect(await entries.load({ listId }, question), JSON.stringify(question)).toEqual(answers[index])
  // What was archived before the copy began is not in it, and a part would pass for all.
  await expect(entries.load({ listId }, { allowDeprecated: true })).rejects.toMatchObject({
    key: 'NOT_AVAILABLE_OFFLINE',
  })
  expect(await entries.count({ listId }, { filter: isOpen })).toEqual(counted)
  expect(await entries.search({ listId }, { query: 'APP', elementId: title })).toEqual(found)
  expect(await load.LIST_ELEMENTS?.load?.({ listId })).toEqual(elements)
})

test('of another list the server is asked first, and what was read before stands in for it', async () => {
  const { ask, list, listId, faults, load, uuids, store } = await openLoaders()
  await store.synchronization.deactivateListSynchronization({ listId })
  const loadEntry = (uuid: string) => load.LIST_ENTRY?.load?.({ listId, uuid }) as unknown as Promise<ListEntry>
  const [read, deleted, unread] = uuids
  await Promise.all([loadEntry(read), loadEntry(deleted), load.LIST_ELEMENTS?.load?.({ listId })])

  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: deleted })
  await ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', { ...list, entryAllId: deleted })
  await expect(loadEntry(deleted)).rejects.toMatchObject({ key: 'NOT_FOUND' })

  faults.cut(true)
  expect((await loadEntry(read)).displayString).toBe('Pears')
  expect(await load.LIST_ELEMENTS?.load?.({ listId })).not.toEqual([])
  await expect(loadEntry(unread)).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  await expect(load.LIST_ENTRIES?.load?.({ listId }, {})).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
})

test('a later load of everything under the same key ends the one that runs', async () => {
  const { listId, load, faults, store } = await openLoaders()
  await store.synchronization.deactivateListSynchronization({ listId })
  faults.delay('POST lists/:listAllId/entries/filter', 50)
  const loadAll = (abortKey: string) => load.LIST_ENTRIES?.loadAll?.({ listId }, { abortKey }) as Promise<never>
  const first = loadAll('table')
  const other = loadAll('board')
  first.catch(() => {})
  expect(await loadAll('table')).toHaveLength(6)
  await expect(first).rejects.toThrow('entriesLoader.loadAll was aborted (table).')
  expect(await other).toHaveLength(6)
})

test('the person who is held is answered at once, and a change that no socket told of follows', async () => {
  const { store, runtime } = await openLoaders()
  // The first time the answer to the sign-in is new enough.
  await store.load('CURRENT_USER', 'load', {})
  runtime.database.exec("UPDATE users SET fullname = 'Mara Elsewhere'")
  expect(await store.load('CURRENT_USER', 'load', {})).toMatchObject({ fullname: 'Mara Lindqvist' })
  await soon(() =>
    expect(store.optimisticState.getData().get('CURRENT_USER', {})).toMatchObject({ fullname: 'Mara Elsewhere' }),
  )
})
