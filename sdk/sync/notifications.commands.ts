import { takeAllNewNotifications } from '../activities/notifications'
import { defineCommands } from '../interfaces'
import { oneAtATime } from './one-at-a-time'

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
  return { syncMinimalNewNotifications: oneAtATime(sync) }
})
