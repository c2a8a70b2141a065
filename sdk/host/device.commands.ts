/** What pages ask about the copy on this device as a whole, and values of their own that lie there. */
import { pickBy } from 'es-toolkit'
import { commands, string, type } from '#contract/define'
import type { ListSynchronization, WorkspaceSynchronization } from '#contract/synchronization'
import { defineCommands } from '../interfaces'
import { inBackground } from '../sync/in-background'

export const deviceCommands = commands({
  /** Everything is fetched anew. Whoever is signed in stays so, and keeps what they have not sent. */
  clearOfflineStorage: { result: type<null>() },
  /** Lets go of the database, before the app's code is replaced. */
  terminateIndexedDB: { result: type<null>() },
  getValueForKeyValueStore: { params: { key: string }, result: type<unknown>() },
  /** Null takes the value away. */
  setValueForKeyValueStore: { params: { key: string, value: { type: 'any' } }, result: type<null>() },
  getActiveListSynchronizations: { result: type<Partial<Record<number, ListSynchronization>>>() },
  getActiveWorkspaceSynchronizations: { result: type<Partial<Record<number, WorkspaceSynchronization>>>() },
  getCurrentIP: { result: type<{ ip: string }>() },
})

declare module '#contract/define' {
  interface Commands extends DeviceCommands {}
}
type DeviceCommands = typeof deviceCommands

/** Beside them lie the token and the store's own values, which no page reads or writes this way. */
const keyOfPages = (key: string) => `page:${key}`

export default defineCommands(({ inMemoryDb, tavrikFetch, command }) => ({
  async clearOfflineStorage() {
    const user = inMemoryDb.getData().get('CURRENT_USER', {})
    await inMemoryDb.clear({ stayLoggedIn: true, user })
    inBackground(() => command('syncAllUserResources', undefined))
    return null
  },
  async terminateIndexedDB() {
    await inMemoryDb.device.close()
    return null
  },
  getValueForKeyValueStore: async ({ key }) =>
    inMemoryDb.isIndexedDBSupported() ? ((await inMemoryDb.device.getValue(keyOfPages(key))) ?? null) : null,
  async setValueForKeyValueStore({ key, value }) {
    if (!inMemoryDb.isIndexedDBSupported()) throw new Error('IndexedDB is not supported')
    await inMemoryDb.device.write([{ store: 'keyValue', key: keyOfPages(key), value: value ?? undefined }])
    return null
  },
  getActiveListSynchronizations: () =>
    pickBy(inMemoryDb.getData().get('LIST_SYNCHRONIZATIONS', {}) ?? {}, record => !record.deactivated_at),
  getActiveWorkspaceSynchronizations: () => inMemoryDb.getData().get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {},
  getCurrentIP: () => tavrikFetch('GET auth/ip'),
}))
