import { expect, onTestFinished, test, vi } from 'vitest'
import { openList } from '#server/lists/testing'
import { createUUID } from '#shared/utils/random'
import type { StoredAction } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { openDisk } from '../storage/testing'
import { openStore } from '../sync/testing'
import { holdNextAnswer } from '../transport/testing'

/**
 * Mara's store, when it has nothing more to do. `device` is what it writes to, `queued` all that came into its queue.
 */
async function open() {
  const server = await openList()
  const tokens = { mara: server.signInSample('mara'), jonas: server.signInSample('jonas') }
  const device = openDisk().open()
  const queued: StoredAction[] = []
  const store = await openStore({
    url: server.url,
    token: tokens.mara,
    parts: {
      inMemoryDb: collaborators => makeInMemoryDb(collaborators, device),
      queueStorage: () => ({
        load: async () => ({ actions: [], states: [], changes: [] }),
        write: async ({ actions = [] }) => void queued.push(...actions.filter(action => typeof action !== 'number')),
      }),
    },
  })
  onTestFinished(store.end)
  await expect.poll(() => store.inMemoryDb.isListAvailableOffline({ listId: server.listId })).toBe(true)
  await store.synchronization.whenIdle()
  const rename = (fullname: string) =>
    store.optimisticState.dispatch({
      action: 'UPDATE_CURRENT_USER',
      identifiers: {},
      payload: { fullname },
      uuid: createUUID(),
      waitForServerResponse: true,
    } as never)
  return { ...server, tokens, device, queued, store, rename }
}

test("somebody else's token is stored together with him, and all pages that bring it hear who he is", async () => {
  const { store, tokens, device, listId } = await open()
  const signedIn = async () => [
    await device.getValue('access-token'),
    ((await device.getValue('current-user')) as { username: string }).username,
  ]
  const answer = holdNextAnswer('auth/currentuser')
  const first = store.command('loginViaToken', { token: tokens.jonas })
  await answer.isGiven
  const second = store.command('loginViaToken', { token: tokens.jonas })
  // A store that started from this would send her changes as his.
  expect(await signedIn()).toEqual([tokens.mara, 'mara'])
  answer.release()
  expect(await Promise.all([first, second])).toMatchObject([{ username: 'jonas' }, { username: 'jonas' }])
  expect(await signedIn()).toEqual([tokens.jonas, 'jonas'])
  expect(store.inMemoryDb.getData().get('LIST', { id: listId })).toBeUndefined()
})

test('while the device is emptied for the next person, nothing is fetched for the one before', async () => {
  const { store, tokens, device, signIn } = await open()
  const { reset } = device
  let asked: unknown
  device.reset = async staying => {
    await new Promise(resolve => setTimeout(resolve))
    asked = await store.tavrikFetch('GET auth/currentuser')
    await reset(staying)
  }
  await store.command('loginLocally', { token: tokens.jonas, user: await signIn(tokens.jonas)('GET auth/currentuser') })
  expect(asked).toMatchObject({ username: 'jonas' })
})

test('who came with his token while the server was away owns his changes once it answers', async () => {
  const { store, tokens, faults, rename, queued } = await open()
  await store.command('internalLogout', undefined)
  faults.cut(true)
  await expect(store.command('loginViaToken', { token: tokens.jonas })).rejects.toMatchObject({
    key: 'NOT_AVAILABLE_OFFLINE',
  })
  faults.cut(false)
  await store.connectionChecker.checkConnection()
  const { uuid } = await store.load('CURRENT_USER', 'load', {})
  await rename('Jonas Holm')
  expect(queued[0]?.owner).toContain(uuid)
})

test('a change that is sent while the password changes arrives, and nobody is asked to sign in', async () => {
  const { store, people, rename } = await open()
  const oldPassword = (await people.offerSample())?.password as string
  const answer = holdNextAnswer('users/me/password')
  const changed = store.command('changePassword', {
    oldPassword,
    newPassword: 'green7kettle!',
    newPasswordConfirmation: 'green7kettle!',
  })
  await answer.isGiven
  const refusal = holdNextAnswer('users/me')
  const renamed = rename('Mara Holm')
  await refusal.isGiven
  refusal.release()
  answer.release()
  await changed
  expect(store.events).not.toContainEqual({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
  expect(await renamed).toMatchObject({ fullname: 'Mara Holm' })
})

test('a list is among those of the person as soon as its password is accepted', async () => {
  const { store, tokens, ask, list, listId } = await open()
  const uuid = createUUID()
  const password = 'green7kettle'
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid, provider: 'password', providerData: { name: 'Press', password } },
    list,
  )
  await store.command('loginViaToken', { token: tokens.jonas })
  await store.command('syncAllUserResources', undefined)
  await store.command('authenticatePasswordProtectedAccess', { accessAllId: uuid, password })
  expect(store.inMemoryDb.getData().get('LIST', { id: listId })).toBeDefined()
})

test("pages keep values of their own, and reach none of the store's", async () => {
  const { store, tokens, device } = await open()
  const read = (key: string) => store.command('getValueForKeyValueStore', { key })
  expect(await read('access-token')).toBeNull()
  await store.command('setValueForKeyValueStore', { key: 'access-token', value: 'own' })
  expect([await read('access-token'), await device.getValue('access-token')]).toEqual(['own', tokens.mara])
  await store.command('setValueForKeyValueStore', { key: 'access-token', value: null })
  expect(await read('access-token')).toBeNull()
})

test('where the browser keeps nothing, a value is not said to be kept', async () => {
  const { url, signInSample } = await openList()
  const device = { ...openDisk().open(), isSupported: async () => false }
  const store = await openStore({
    url,
    token: signInSample(),
    parts: { inMemoryDb: collaborators => makeInMemoryDb(collaborators, device) },
  })
  onTestFinished(store.end)
  await expect(store.command('setValueForKeyValueStore', { key: 'own', value: 1 })).rejects.toThrow(
    'IndexedDB is not supported',
  )
})

test('a copy that is emptied while something else is being fetched is filled again', async () => {
  const { store, listId } = await open()
  const { inMemoryDb, command } = store
  await command('syncAllUserResources', undefined)
  await inMemoryDb.update(step =>
    step.set('USER_RESOURCES_SYNC_TIMESTAMPS', {}, {
      ...step.get('USER_RESOURCES_SYNC_TIMESTAMPS', {}),
      userViews: '2001-01-01T00:00:00.000Z',
    } as never),
  )
  const answer = holdNextAnswer('users/me/views')
  void command('syncAllUserResources', undefined)
  await answer.isGiven
  await command('clearOfflineStorage', undefined)
  answer.release()
  await command('syncAllUserResources', undefined)
  expect(inMemoryDb.getData().get('LIST', { id: listId })).toBeDefined()
})

test.each([
  ['de', 'pl-PL', 'de,pl-PL'],
  ['en', 'en-GB', 'en-GB,en'],
  ['ja', 'ja', 'ja'],
])(
  'the server hears the language of the screens (%s) and the region of the device (%s)',
  async (language, tag, told) => {
    vi.stubGlobal('navigator', { language: tag })
    onTestFinished(() => void vi.unstubAllGlobals())
    const { store } = await open()
    const sent = vi.spyOn(globalThis, 'fetch')
    onTestFinished(() => sent.mockRestore())
    await store.command('setLanguage', { language })
    await store.command('getCurrentIP', undefined)
    const [, init] = sent.mock.calls.find(([address]) => String(address).endsWith('auth/ip')) ?? []
    expect(new Headers(init?.headers).get('accept-language')).toBe(told)
  },
)
