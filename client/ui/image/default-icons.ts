/** The icon of a list, workspace or organization: its own, else that of its kind. */
import type { Pictured } from '#contract/lists'
import type { ListResourceType, WorkspaceResourceType } from '#shared/constants/data-model/resources'
import { defaultListIconClassNames } from '#shared/formats/entries'

/** What lists, workspaces and organizations have in common. */
export interface IconOwner extends Pictured {
  name?: string
  resourceType?: string
}
export type OwnerKind = 'list' | 'workspace' | 'organization'

const ofLists: Record<ListResourceType, string> = {
  taskList: 'ti ti-task-list',
  project: 'ti ti-mode-gantt',
  applications: 'ti ti-file-cv',
  candidates: 'ti ti-resource6-o',
  jobs: 'ti ti-briefcase',
  clients: 'ti ti-building-store',
  contacts: 'ti ti-address-book',
  notesList: 'ti ti-notes',
  database: defaultListIconClassNames,
}
const ofWorkspaces: Record<WorkspaceResourceType, string> = {
  viewContainer: 'ti ti-dashboard',
  agency: 'ti ti-briefcase',
  document: 'ti ti-file-text',
  notebook: 'ti ti-notebook',
  groupChat: 'ti ti-tavchat',
  privateChat: 'ti ti-chat',
  folder: 'ti ti-folder-closed',
}

export const getIconClassNamesForListType = (type?: string): string =>
  ofLists[type as ListResourceType] ?? ofLists.database
export const getIconClassNamesForWorkspaceType = (type?: string): string =>
  ofWorkspaces[type as WorkspaceResourceType] ?? ofWorkspaces.folder
export const getDefaultIconClassNamesForOrganization = (): string => 'ti ti-organization-o'

export const getIconClassNamesForList = (list: IconOwner): string =>
  list.iconClassNames || getIconClassNamesForListType(list.resourceType)
export const getIconClassNamesForWorkspace = (workspace: IconOwner): string =>
  workspace.iconClassNames || getIconClassNamesForWorkspaceType(workspace.resourceType)
export const getIconClassNamesForOrganization = (organization: IconOwner): string =>
  organization.iconClassNames || getDefaultIconClassNamesForOrganization()

export const iconClassNamesByKind: Record<OwnerKind, (owner: IconOwner) => string> = {
  list: getIconClassNamesForList,
  workspace: getIconClassNamesForWorkspace,
  organization: getIconClassNamesForOrganization,
}
