/** A document on a server of its own, for tests. Mara owns it. */
import { createUUID } from '#shared/utils/random'
import { startServer } from '../testing'
import { readContent } from './documents'

export async function openDocument() {
  const server = await startServer()
  const token = server.signInSample()
  const ask = server.signIn(token)
  const workspaceId = (await ask('POST workspaces', { name: 'Minutes', resourceType: 'document' })).id as number
  const userOf = (token: string) => server.people.findCaller(token)?.user
  const act = server.runtime.actAs({ user: userOf(token) })
  return {
    ...server,
    token,
    ask,
    act,
    workspaceId,
    userOf,
    getContent: (id = workspaceId) => readContent(server.runtime.database, id),
    /** Gives Jonas this role, and answers with his token. */
    async share(roleId: string): Promise<string> {
      const token = server.signInSample('jonas')
      await act(
        'CREATE_WORKSPACE_ACCESS',
        { workspaceId },
        { uuid: createUUID(), userUUID: userOf(token)?.uuid, roleId },
      )
      return token
    },
  }
}
