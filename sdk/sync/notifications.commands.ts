import type { Notification } from '#contract/notifications'
import { dropNotifications, takeAllNewNotifications } from '../activities/notifications'
import { defineCommands } from '../interfaces'
import { placeOf } from '../storage/state'
import { inBackground } from './in-background'
import { oneAtATime } from './one-at-a-time'
import { keyOf } from './subjects'

export default defineCommands(({ inMemoryDb, tavrikFetch }) => {
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})
  const getHeld = () => inMemoryDb.getData().get('MINIMAL_NEW_NOTIFICATIONS', {})

  async function sync(): Promise<null> {
    await inMemoryDb.initialLoad
    const token = getToken()
    const held = getHeld()
    if (!token) return null
    const minimal = await tavrikFetch('GET users/me/new-notifications-in-minimal-format')
    // Else they are somebody's who has signed out meanwhile.
    if (getToken() !== token) return null
    // A push has overtaken the answer, which may know nothing of it.
    if (getHeld() !== held) return sync()
    await inMemoryDb.update(step => takeAllNewNotifications(step, minimal))
    return null
  }

  /** The person's lists and workspaces. Nothing while they are not known. */
  function findPlaces(): ReadonlySet<string> | undefined {
    const workspaces = inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {})
    const keys = workspaces?.flatMap(({ id, lists = [] }) => [
      keyOf({ workspaceId: id }),
      ...lists.map(list => keyOf({ listId: list.id })),
    ])
    return keys && new Set(keys)
  }
  let known: ReadonlySet<string> | undefined
  // An inbox that nobody opens meanwhile is not loaded anew, and can be read without a connection.
  inMemoryDb.onChange(changes => {
    if (!changes.some(({ resource }) => placeOf(resource).home === 'WORKSPACES_WITH_LISTS')) return
    const before = known
    known = findPlaces()
    const lost = new Set([...(known && before ? before : [])].filter(key => !known?.has(key)))
    const isLost = ({ listId, workspaceId }: Pick<Notification, 'listId' | 'workspaceId'>) =>
      lost.has(listId ? keyOf({ listId }) : keyOf({ workspaceId: workspaceId ?? 0 }))
    if (lost.size) inBackground(() => inMemoryDb.update(step => dropNotifications(step, isLost)))
  })
  return { syncMinimalNewNotifications: oneAtATime(sync) }
})
