import { expect, test } from 'vitest'
import type { Workspace } from '#contract/lists'
import { aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { painted } from '../../core/testing'
import { openTestPage } from '../../testing'
import { FormsHomeScreen } from './forms-home-screen'

test('forms are there also when the places come after the figures', async () => {
  const list = aList({ name: 'Enquiries', workspaceId: 7 })
  const studio: Workspace = {
    id: 7,
    uuid: 'workspace-7',
    name: 'Studio',
    resourceType: 'folder',
    parentWorkspaceId: null,
    visibility: 0,
    organizationId: 1,
  }
  const form = { id: 1, uuid: 'form', listId: 1, name: 'Ask us', type: viewTypes.FORM, isPublic: true, settings: {} }
  const { server, show } = await openTestPage({ workspaces: [], lists: [], views: [form] })
  const page = show(<FormsHomeScreen />)
  await expect.poll(() => page.textContent).toContain('No forms yet')
  await painted()
  await server.change(step => step.set('WORKSPACES_WITH_LISTS', {}, [{ ...studio, lists: [list] }]))
  await expect.poll(() => page.textContent).toContain('Enquiries')
})
