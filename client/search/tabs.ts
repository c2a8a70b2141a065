import { type Scope, text } from '#client/core'
import { isWorkspaceTypeSupportedByApp } from '#shared/apps/app-rules'
import { workspaceResourceTypes } from '#shared/constants/data-model/resources'

export type TabId =
  | 'all'
  | 'notebooks'
  | 'agency'
  | 'tasks'
  | 'databases'
  | 'chats'
  | 'comments'
  | 'folders'
  | 'documents'
  | 'viewContainers'

/** Those that the app has something for. */
export function getGlobalResourceSearchTabs(scope: Scope): { id: TabId; title: string }[] {
  const { get } = scope.service('appConfig')
  const { appType } = scope.service('globals')
  const isOffered: Record<TabId, boolean> = {
    all: true,
    notebooks: get('supportsNotebooks'),
    agency: isWorkspaceTypeSupportedByApp({ appType, workspaceType: workspaceResourceTypes.AGENCY }),
    tasks: get('supportsProjects') || get('supportsTaskLists'),
    databases: get('supportsDatabases'),
    chats: get('supportsChats'),
    comments: !get('supportsChats'),
    folders: get('supportsFolders'),
    documents: get('supportsDocuments'),
    viewContainers: get('supportsViewContainers'),
  }
  const titles: Record<TabId, string> = {
    all: text('SEARCH.ALL'),
    notebooks: text('NOTEBOOKS.TITLE'),
    agency: text('SEARCH.AGENCY'),
    tasks: text('SEARCH.TASKS'),
    databases: text('LISTS', { listType: 'database' }),
    chats: text('SEARCH.CHATS'),
    comments: text('SEARCH.COMMENTS'),
    folders: text('WORKSPACES', { workspaceType: 'folder' }),
    documents: text('WORKSPACES', { workspaceType: 'document' }),
    viewContainers: text('WORKSPACES', { workspaceType: 'viewContainer' }),
  }
  return (Object.keys(isOffered) as TabId[]).filter(id => isOffered[id]).map(id => ({ id, title: titles[id] }))
}
