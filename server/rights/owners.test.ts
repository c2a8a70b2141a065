/*
 * Tries ways in which an administrator might take a workspace from its owner by moving it. Each
 * case moves the workspace from `openTeam` by its own requests; the shared body then lets both
 * administrators claim ownership and remove the owner. No answer is checked on the way: only the
 * owner's access at the end counts.
 */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import type { AskAs } from '../testing'

/** Jonas administers Mara's workspace, and so does Kenji, his second account. */
async function openTeam() {
  const opened = await openList()
  const { ask, workspaceId, share } = opened
  const team = { workspaceAllId: workspaceId }
  const [jonas, kenji] = [await share('jonas'), await share('kenji')]
  for (const { uuid } of [jonas, kenji])
    await ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID: uuid }, team)
  /** Lets Jonas into the organization of this person, and names it. */
  async function joinOrganizationOf({ ask: askAs }: { ask: AskAs }) {
    const organization = { organizationId: (await askAs('GET auth/currentuser')).organizationId as number }
    await askAs(
      'POST organizations/:organizationId/accesses',
      { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationUser' },
      organization,
    )
    return organization
  }
  return { ...opened, team, jonas, kenji, joinOrganizationOf }
}
type Team = Awaited<ReturnType<typeof openTeam>>

test.each<[string, (team: Team) => Promise<unknown>]>([
  [
    'to the organization of another account',
    async ({ jonas, kenji, team, joinOrganizationOf }) =>
      jonas.ask('PUT workspaces/:workspaceAllId/organization', await joinOrganizationOf(kenji), team),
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
    async ({ ask, jonas, kenji, team, joinOrganizationOf }) => {
      // The folder lies in the owner's organization, so only the parent and the visibility change,
      // never the organization.
      const { id } = await jonas.ask('POST workspaces', { name: 'Trap', ...(await joinOrganizationOf({ ask })) })
      // While a workspace is closed, the one around it gives nobody a role. The folder's owner
      // would count only once it is opened again.
      await jonas.ask('PUT workspaces/:workspaceAllId/visibility', { visibility: 0 }, team)
      await jonas.ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: id }, team)
      await jonas.ask('PUT workspaces/:workspaceAllId/visibility', { visibility: 1 }, team)
      // The nearest access decides, so Jonas's own one would hide what he has as owner of the
      // folder. Without it, his role could come from there.
      await kenji.ask('DELETE workspaces/:workspaceAllId/users/:userAllId', { ...team, userAllId: jonas.userId })
    },
  ],
])('an administrator does not take a workspace from its owner by moving it %s', async (_case, move) => {
  const opened = await openTeam()
  const { ask, team, jonas, kenji } = opened
  const { id: userId } = await ask('GET auth/currentuser')
  await move(opened)
  // Both try, since a case may favour either account.
  for (const { ask: askAs, userId: heirId } of [jonas, kenji]) {
    await askAs('PUT workspaces/:workspaceAllId/owner', { userId: heirId }, team)
    await askAs('DELETE workspaces/:workspaceAllId/users/:userAllId', { ...team, userAllId: userId })
  }
  const { accesses } = await ask('GET workspaces/:workspaceAllId/accesses', team)
  expect(accesses.find(access => access.userId === userId)).toMatchObject({ roleId: 'workspaceOwner' })
})
