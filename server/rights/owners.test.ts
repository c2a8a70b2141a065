import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'

/** Jonas administers Mara's workspace, and so does Kenji, his second account. */
async function openTeam() {
  const opened = await openList()
  const { ask, workspaceId, share } = opened
  const team = { workspaceAllId: workspaceId }
  const [jonas, kenji] = [await share('jonas'), await share('kenji')]
  for (const { uuid } of [jonas, kenji])
    await ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID: uuid }, team)
  const organizationOf = async ({ ask: askAs }: typeof jonas) => {
    const { organizationId } = await askAs('GET auth/currentuser')
    return { organizationId: organizationId as number }
  }
  return { ...opened, team, jonas, kenji, organizationOf }
}
type Team = Awaited<ReturnType<typeof openTeam>>

test.each<[string, (team: Team) => Promise<unknown>]>([
  [
    'to the organization of another account',
    async ({ jonas, kenji, team, organizationOf }) => {
      const organization = await organizationOf(kenji)
      await kenji.ask(
        'POST organizations/:organizationId/accesses',
        { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' },
        organization,
      )
      await jonas.ask('PUT workspaces/:workspaceAllId/organization', organization, team)
    },
  ],
  [
    'into a folder in another organization',
    async ({ jonas, team }) => {
      const { id } = await jonas.ask('POST workspaces', { name: 'Trap' })
      await jonas.ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: id }, team)
    },
  ],
  [
    'closed into a folder of the same organization, and opened there',
    async ({ ask, jonas, kenji, team, organizationOf }) => {
      const organization = await organizationOf({ ask } as typeof jonas)
      await ask('POST organizations/:organizationId/members', { userUUID: jonas.uuid }, organization)
      const { id } = await jonas.ask('POST workspaces', { name: 'Trap', ...organization })
      await jonas.ask('PUT workspaces/:workspaceAllId/visibility', { visibility: 0 }, team)
      await jonas.ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: id }, team)
      await jonas.ask('PUT workspaces/:workspaceAllId/visibility', { visibility: 1 }, team)
      await kenji.ask('DELETE workspaces/:workspaceAllId/users/:userAllId', { ...team, userAllId: jonas.userId })
    },
  ],
])('an administrator does not take a workspace from its owner by moving it %s', async (_case, move) => {
  const opened = await openTeam()
  const { ask, team, jonas, kenji } = opened
  const { id: userId } = await ask('GET auth/currentuser')
  await move(opened)
  for (const { ask: askAs, userId: heirId } of [jonas, kenji]) {
    await askAs('PUT workspaces/:workspaceAllId/owner', { userId: heirId }, team)
    await askAs('DELETE workspaces/:workspaceAllId/users/:userAllId', { ...team, userAllId: userId })
  }
  const { accesses } = await ask('GET workspaces/:workspaceAllId/accesses', team)
  expect(accesses.find(access => access.userId === userId)).toMatchObject({ roleId: 'workspaceOwner' })
})
