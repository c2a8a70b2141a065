/** Somebody who looks at a list, and somebody else who changes it. */
import { expect } from 'vitest'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openDisk } from '../../sdk/storage/testing'
import { startServer } from '../../server/testing'
import { openNetwork } from './network'
import { openPage } from './screen'

type Page = Awaited<ReturnType<typeof openPage>>

/**
 * Sets up one list that the owner changes through `ask` and `other`, and that a second user
 * watches through a page. No page exists before `start()` has run and no open list before
 * `open()`, so a test calls them in this order.
 */
export async function lookAtList(delay?: () => number) {
  const server = await startServer()
  const ask = server.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const listId = (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Groceries' }, { workspaceAllId })).id
  const list = { listAllId: listId }
  // The key of an entry's title is made from the uuid of the list's first element: a uuid of `u1`
  // gives `u1_text`. It is read before the loop below adds more fields.
  const title = `${(await ask('GET lists/:listAllId/elements', list))[0]?.uuid}_text` as const
  const uuids = new Map<string, string>()
  // The first call for a name makes its uuid, and later calls return the same one. The prefixes
  // `entry ` and `field ` in the callers keep entry `a` and field `a` apart in this one map.
  const uuidOf = (name: string) => uuids.get(name) ?? (uuids.set(name, createUUID()).get(name) as string)
  const entry = (name: string) => ({ ...list, entryAllId: uuidOf(`entry ${name}`) })
  const field = (name: string) => ({ ...list, elementAllId: uuidOf(`field ${name}`) })
  // An answer without a body counts as a success, and `?? {}` gives the matcher an object to look
  // at.
  const done = async (answer: Promise<unknown>) => expect((await answer) ?? {}).not.toHaveProperty('error')
  const elementcategory = elementcategoriesByName.Checkbox.id

  /** Each is known by the name that it got first. */
  const other = {
    addEntry: (name: string) =>
      done(ask('POST lists/:listAllId/entries', { uuid: entry(name).entryAllId, ...toValue(title, name) }, list)),
    renameEntry: (name: string, next: string) =>
      done(ask('PUT lists/:listAllId/entries/:entryAllId', toValue(title, next), entry(name))),
    archiveEntry: (name: string) => done(ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, entry(name))),
    // Archiving has to come first, because the DELETE goes to the path of the deprecated entries.
    async deleteEntry(name: string) {
      await other.archiveEntry(name)
      await done(ask('DELETE lists/:listAllId/deprecated-entries/:entryAllId', entry(name)))
    },
    addField: (name: string) =>
      done(ask('POST lists/:listAllId/elements', [{ uuid: field(name).elementAllId, name, elementcategory }], list)),
    renameField: (name: string, next: string) =>
      done(ask('PUT lists/:listAllId/elements/:elementAllId', { name: next }, field(name))),
    addView: (name: string) =>
      done(
        ask('POST lists/:listAllId/views', { uuid: createUUID(), name, type: viewTypes.TABLE, isPublic: true }, list),
      ),
    archiveField: (name: string) => done(ask('DELETE lists/:listAllId/elements/:elementAllId', field(name))),
  }
  // The names take turns, so that the entries are created in the order a, b, c.
  for (const name of ['a', 'b', 'c']) await Promise.all([other.addEntry(name), other.addField(name)])

  const token = server.signInSample('jonas')
  const user = await server.signIn(token)('GET auth/currentuser')
  await done(
    ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: user.uuid, roleId: 'listUser' }, list),
  )
  const network = await openNetwork(server.url, delay)
  const disk = openDisk()
  let page: Page | undefined
  let screen: Promise<Awaited<ReturnType<Page['openList']>>> | undefined
  // The cast hides that there is no page before `start()`, and a call made earlier throws.
  const getStore = () => (page as Page).store

  return {
    network,
    other,
    getStore,
    listId,
    /** Again, the store knows only what lies on its disk. */
    async start(): Promise<void> {
      // The former store ends before another opens on the same `disk`. `screen` still belongs to
      // the former page until `open()` is called again.
      page?.store.end()
      page = await openPage({ url: network.url, token, disk })
    },
    // The promise is kept, not awaited, so a test can go on while the list is still loading.
    open(): void {
      screen = page?.openList(listId)
    },
    close: async () => (await screen)?.close(),
    whenShown: () => expect.poll(async () => (await screen)?.isShown()).toBe(true),
    whenKept: () => expect.poll(() => getStore().inMemoryDb.isListAvailableOffline({ listId })).toBe(true),
    dropCopy: () => getStore().command('deactivateListSyncForList', { listId }),
    // The server is asked once and the screen again and again, so changes have to be finished
    // before this call.
    async expectAsOnServer(): Promise<void> {
      const orderBy = [{ column: 'sortOrder', direction: 'asc' }]
      const entries = (await ask('POST lists/:listAllId/entries/filter', { orderBy, limit: 1000 }, list)).map(
        ({ displayString }) => displayString,
      )
      const fields = (await ask('GET lists/:listAllId/elements', list)).map(({ name }) => name)
      await expect.poll(async () => (await screen)?.read()).toEqual({ entries, fields })
    },
  }
}
export type ObservedList = Awaited<ReturnType<typeof lookAtList>>
