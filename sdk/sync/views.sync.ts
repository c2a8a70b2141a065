/*
 * Requests views and filters for the person, a list or a workspace and describes how takeAll puts
 * them into the store. The person's views have an update function that fetches and writes by
 * itself. The other three leave that to wholeKind and supply a load, which turns the subject's id
 * into the request's parameter, and a take, which names the resource to write.
 */
import type { ListFilter } from '#contract/filters'
import type { ListView, WorkspaceView } from '#contract/views'
import { askUntilCurrent } from '../storage/overtaken'
import { takeAll } from '../storage/take-views'
import { defineReplicas, wholeKind } from './replicas'
import type { ListSubject, WorkspaceSubject } from './subjects'

export default defineReplicas({
  person: {
    userViews: {
      times: ['userViews'],
      async update({ inMemoryDb, tavrikFetch }, write) {
        // If this rejects, write is not called and the stored views stay as they are.
        const views = await askUntilCurrent(inMemoryDb, ['USER_VIEWS'], () => tavrikFetch('GET users/me/views'))
        await write(step => takeAll(step, 'USER_VIEWS', {}, views))
      },
    },
  },
  list: {
    views: wholeKind<ListSubject, ListView[]>({
      time: 'views',
      mark: 'nextViewWatermark',
      resource: 'VIEWS',
      load: ({ ask, subject }) => ask('GET users/me/lists/:listAllId/views', { listAllId: subject.listId }),
      take: (step, list, views) => takeAll(step, 'VIEWS', list, views),
    }),
    filters: wholeKind<ListSubject, ListFilter[]>({
      time: 'filters',
      mark: 'nextFilterWatermark',
      resource: 'LIST_FILTERS',
      load: ({ ask, subject }) => ask('GET users/me/lists/:listAllId/filters', { listAllId: subject.listId }),
      take: (step, list, filters) => takeAll(step, 'LIST_FILTERS', list, filters),
    }),
  },
  workspace: {
    views: wholeKind<WorkspaceSubject, WorkspaceView[]>({
      time: 'views',
      mark: 'nextViewWatermark',
      resource: 'WORKSPACE_VIEWS',
      load: ({ ask, subject }) => ask('GET workspaces/:workspaceAllId/views', { workspaceAllId: subject.workspaceId }),
      take: (step, workspace, views) => takeAll(step, 'WORKSPACE_VIEWS', workspace, views),
    }),
  },
})
