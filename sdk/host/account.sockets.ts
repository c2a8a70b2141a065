import { defineSocketHandlers } from '../interfaces'

export default defineSocketHandlers(({ command, inMemoryDb }) => {
  const refresh = () => {
    // What fails now is asked again with the next connection.
    if (inMemoryDb.getData().get('ACCESS_TOKEN', {})) command('syncCurrentUser', undefined).catch(() => {})
  }
  return { online: refresh, 'socket::sync::me': refresh }
})
