import { expect, test } from 'vitest'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { UserWidgetsView } from './user-widgets-view'

test('a dashboard that is shared says that its figures leave out lists that its reader can’t open', async () => {
  const folder = { organizationId: 1, resourceType: 'folder', parentWorkspaceId: null, visibility: 0 }
  const { show } = await openTestPage({ workspaces: [{ id: 1, uuid: 'projects', name: 'Projects', ...folder }] })
  const view = { id: 7, uuid: 'figures', name: 'Figures', type: viewTypes.USER_WIDGETS, settings: { widgets: [] } }
  const own = show(<UserWidgetsView initialView={view as never} />)
  const shared = show(<UserWidgetsView initialView={{ ...view, workspaceId: 1 } as never} />)
  const note = 'Without the lists that you can’t open'
  await expect.poll(() => shared.textContent).toContain(note)
  expect(own.textContent).not.toContain(note)
})
