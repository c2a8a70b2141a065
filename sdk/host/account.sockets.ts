import { defineSocketHandlers } from '../interfaces'
import { afterEntrance } from './just-entered'

export default defineSocketHandlers(collaborators => {
  const { command, inMemoryDb } = collaborators
  const refresh = () => {
    // What fails now is asked again with the next connection.
    if (inMemoryDb.getData().get('ACCESS_TOKEN', {})) command('syncCurrentUser', undefined).catch(() => {})
  }
  return { online: () => void afterEntrance(collaborators).then(refresh), 'socket::sync::me': refresh }
})
