import { expect, test } from 'vitest'
import type { Workspace } from '#contract/lists'
import { openTestPage } from '../../testing'
import { HomeScreen } from './home-screen'

test('whoever was invited to a single document finds it at home, and whoever has nothing is led to a first folder', async () => {
  const minutes: Workspace = {
    id: 7,
    uuid: 'workspace-7',
    name: 'Minutes',
    resourceType: 'document',
    parentWorkspaceId: 3,
    visibility: 0,
    organizationId: 1,
  }
  const open = async (workspaces: Workspace[]) => (await openTestPage({ workspaces, lists: [] })).show(<HomeScreen />)
  const invited = await open([minutes])
  await expect.poll(() => invited.textContent).toContain('Minutes')
  expect(invited.textContent).not.toContain('Begin with a folder')
  const beginner = await open([])
  await expect.poll(() => beginner.textContent).toContain('Begin with a folder')
})
