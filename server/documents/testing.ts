/** A document on a server of its own, for tests. Mara owns it. */
import { createUUID } from '#shared/utils/random'
import type { SampleName } from '../accounts/samples'
import { startServer } from '../testing'
import { readContent } from './documents'

type Server = Awaited<ReturnType<typeof startServer>>

export async function openDocument<Given extends Server>(given?: Given) {
  const server = (given ?? (await startServer())) as Given
  const token = server.signInSample()
  const ask = server.signIn(token)
  const workspaceId = (await ask('POST workspaces', { name: 'Minutes', resourceType: 'document' })).id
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
    /** Gives a colleague this role, and answers with their token. */
    async share(roleId: string, name: SampleName = 'jonas'): Promise<string> {
      const token = server.signInSample(name)
      await act(
        'CREATE_WORKSPACE_ACCESS',
        { workspaceId },
        { uuid: createUUID(), userUUID: userOf(token)?.uuid, roleId },
      )
      return token
    },
  }
}
