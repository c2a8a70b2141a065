import { expect, onTestFinished, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { firstPageOf } from '#shared/queries/first-page'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../../server/lists/testing'
import { openReadingStore } from '../queries/testing'
import { openDisk } from '../storage/testing'
import { openStore } from '../sync/testing'
import { makePrefetched } from '../transport/prefetched'

async function open(isKeeping = false) {
  const opened = await openList()
  const { ask, list, listId, url, field, signInSample } = opened
  const entry = { uuid: createUUID(), ...toValue(`${field('title').uuid}_text`, 'Pears') }
  await ask('POST lists/:listAllId/entries-bulk', [entry], list)
  const { shortId = '' } = await ask('GET lists/:listAllId', list)
  const disk = openDisk()
  const store = await openReadingStore({ url, token: signInSample(), listIds: [listId], isKeeping, disk })
  const fetched = vi.spyOn(globalThis, 'fetch').mockClear()
  return {
    ...opened,
    store,
    disk,
    entry,
    prefetch: () => store.command('prefetchList', { listAllId: shortId, needsFields: true }),
    /** Loads what the screen begins with, as soon as it is there. */
    openScreen: async () => ({
      elements: await store.load('LIST_ELEMENTS', 'load', { listId }),
      view: await store.load(
        'VIEWS',
        'loadPreferred',
        { listId },
        { viewType: 'any', autoCreatePreferredViewType: false },
      ),
      entries: await store.load('LIST_ENTRIES', 'load', { listId }, firstPageOf(null)),
    }),
    /** What this device has asked since about the list, but for what its copy asks by itself at any moment. */
    takeRequests() {
      const paths = fetched.mock.calls.map(([address]) => new URL(String(address)).pathname)
      fetched.mockClear()
      return paths.flatMap(path => /lists\/[^/]+\/(?!activities\/sync)(.+)/.exec(path)?.[1] ?? [])
    },
  }
}

test('what the screen of a list begins with is asked once, and what others change until it stands follows', async () => {
  const { store, ask, list, listId, entry, field, prefetch, openScreen, takeRequests } = await open()
  const view = await prefetch()
  expect(takeRequests()).toEqual(['elements', 'views/preferred', 'entries/filter'])

  const title = `${field('title').uuid}_text` as const
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(title, 'Plums'), { ...list, entryAllId: entry.uuid })
  takeRequests()
  const screen = await openScreen()
  expect([screen.view.uuid, screen.entries.map(({ uuid }) => uuid)]).toEqual([view?.uuid, [entry.uuid]])
  expect(screen.elements.map(({ uuid }) => uuid)).toContain(field('title').uuid)
  await expect
    .poll(() => store.optimisticState.getData().get('LIST_ENTRY', { listId, uuid: entry.uuid })?.[title])
    .toBe('Plums')
  expect(takeRequests()).toEqual(['recently-changed-resources'])

  // Once more: this device knows by now which view was used last.
  await prefetch()
  await openScreen()
  const asked: string[] = []
  await expect
    .poll(() => asked.push(...takeRequests()) && asked)
    .toEqual(['elements', 'views/preferred', 'entries/filter', 'recently-changed-resources'])
})

test('a list opens while the device is busy writing what is copied', async () => {
  const { disk, entry, openScreen } = await open()
  let free = () => {}
  disk.keepBusy(new Promise(resolve => (free = resolve)))
  const { entries } = await openScreen()
  expect(entries.map(({ uuid }) => uuid)).toEqual([entry.uuid])
  free()
})

test('what was refused before the screen was there is asked again, and shows no failure', async () => {
  const { entry, faults, prefetch, openScreen } = await open()
  faults.refuseNext('GET lists/:listAllId/elements', 'API_LIMIT_EXCEEDED')
  await prefetch()
  faults.refuseNext('GET users/me/lists/:listAllId/views/preferred', 'API_LIMIT_EXCEEDED')
  await expect(prefetch()).rejects.toMatchObject({ key: 'API_LIMIT_EXCEEDED' })
  expect((await openScreen()).entries.map(({ uuid }) => uuid)).toEqual([entry.uuid])
})

test('of a list that is kept on this device only its view is asked, once, until it has been opened here', async () => {
  const { prefetch, openScreen, takeRequests } = await open(true)
  const view = await prefetch()
  expect(takeRequests()).toEqual(['views/preferred'])
  expect((await openScreen()).view.uuid).toBe(view?.uuid)
  expect(takeRequests()).toEqual([])
  expect((await prefetch())?.uuid).toBe(view?.uuid)
  expect(takeRequests()).toEqual([])
})

test('what a guest needs for a form is asked together, once, and only by guests', async () => {
  const { ask, list, listId, url, signInSample, field } = await openList()
  const form = { uuid: createUUID(), type: viewTypes.FORM, name: 'Form', isPublic: true }
  await ask('POST lists/:listAllId/views', form, list)
  const { shortId = '' } = await ask('PUT lists/:listAllId/publish', { roleId: 'writeOnlyListUser' }, list)
  const guest = await openStore({ url })
  const fetched = vi.spyOn(globalThis, 'fetch').mockClear()
  const requests = () =>
    fetched.mock.calls.flatMap(([address]) => {
      const [, path = ''] = String(address).split(`${url}/api/v1/`)
      return /lists\/([^?]+)/.exec(path.replace(shortId, 'form'))?.[1] ?? []
    })
  await guest.command('prefetchForm', { listAllId: shortId, viewAllId: form.uuid })
  // As the screen does, which may know the list already.
  const wish = { viewType: viewTypes.FORM, similarViewAllId: form.uuid }
  expect((await guest.load('LIST', 'load', { id: listId })).id).toBe(listId)
  expect((await guest.load('VIEWS', 'loadPreferred', { listId }, wish)).uuid).toBe(form.uuid)
  const fields = await guest.load('LIST_ELEMENTS', 'load', { listId })
  expect(fields.map(({ uuid }) => uuid)).toContain(field('title').uuid)
  expect(requests()).toEqual(['form', 'form/elements', 'form/views/preferred'])

  const member = await openStore({ url, token: signInSample() })
  fetched.mockClear()
  await member.command('prefetchForm', { listAllId: shortId })
  expect(requests().filter(path => path.startsWith('form'))).toEqual([])
})

test('an answer waits as long as it is on its way, and then for a moment only', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { keep, take } = makePrefetched(() => 'mara')
  const asked: [{ listAllId: number }] = [{ listAllId: 7 }]
  const keepAnswer = () => {
    const answer = new Promise<string>(resolve => setTimeout(resolve, 60_000, 'fields'))
    keep({ request: 'GET lists/:listAllId/elements', asked, answer })
  }
  keepAnswer()
  await vi.advanceTimersByTimeAsync(61_000)
  expect(await take('GET lists/:listAllId/elements', asked)).toBe('fields')
  keepAnswer()
  await vi.advanceTimersByTimeAsync(71_000)
  expect(take('GET lists/:listAllId/elements', asked)).toBeUndefined()
})
